import { createContext, use } from "react";
import { Text } from "react-native";
import { DetailScreen, type DetailScreenProps } from "../../../ui/frames/detail-screen";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { UpdateBanner } from "../../../ui/updates/update-banner";

/** What the workspace says above the page that is open. */
export const OfficeHead = createContext<Pick<DetailScreenProps, "title" | "subtitle"> & { failure: string }>({
  title: "",
  failure: "",
});

/** One page of the office's workspace, under what concerns them all. */
export function OfficePage({ children, rows }: Pick<DetailScreenProps, "children" | "rows">) {
  const { title, subtitle, failure } = use(OfficeHead);
  const { due } = useRoles();
  return (
    <DetailScreen title={title} subtitle={subtitle} rows={rows}>
      <UpdateBanner />
      {failure !== "" && (
        <Text role="alert" style={[type.bodyStrong, { color: due }]}>
          {failure}
        </Text>
      )}
      {children}
    </DetailScreen>
  );
}
