import { createContext, use } from "react";
import { AlertText } from "../../../ui/frames/alert-text";
import { DetailScreen, type DetailScreenProps } from "../../../ui/frames/detail-screen";
import { UpdateBanner } from "../../../ui/updates/update-banner";

/** What the workspace says above the page that is open. */
export const OfficeHead = createContext<Pick<DetailScreenProps, "title" | "subtitle"> & { failure: string }>({
  title: "",
  failure: "",
});

/** One page of the office's workspace, below the messages that all pages show. */
export function OfficePage({ children, rows }: Pick<DetailScreenProps, "children" | "rows">) {
  const { title, subtitle, failure } = use(OfficeHead);
  return (
    <DetailScreen title={title} subtitle={subtitle} rows={rows}>
      <UpdateBanner />
      <AlertText>{failure}</AlertText>
      {children}
    </DetailScreen>
  );
}
