import { useScheme } from "../theme/scheme";
import { Card } from "./card";
import { officeColors } from "./office-styles";
import { Heading, Note } from "./words";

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
      <Heading small>{title}</Heading>
      <Note>{children}</Note>
    </Card>
  );
}
