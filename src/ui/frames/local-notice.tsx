import { useScheme } from "../theme/scheme";
import { Card } from "./card";
import { officeColors } from "./office-styles";
import { Line, Note } from "./words";

export interface LocalNoticeProps {
  title: string;
  /** Its text. */
  children: string;
}

/** A quiet card that explains what the user is looking at. */
export function LocalNotice({ title, children }: LocalNoticeProps) {
  useScheme();
  return (
    <Card style={{ backgroundColor: officeColors.gray, borderColor: officeColors.line }}>
      <Line strong>{title}</Line>
      <Note>{children}</Note>
    </Card>
  );
}
