/*
 * Shows a trip's margin in pesos and, when it is negative, colours it as due and adds a line that
 * calls it a loss; the titles for its completeness are exported for callers, as the figure doesn't
 * show them.
 */
import { formatPesos } from "../../../money-book/money";
import type { TripChargeMargin } from "../../../money-book/views/trip-margin";
import { Line } from "../../frames/words";
import { useRoles } from "../../theme/scheme";
import { MoneyFigure } from "../money-figure";

/** How far a margin can be relied on. */
export const marginTitles: Readonly<Record<TripChargeMargin["completeness"], string>> = {
  provisional: "Provisional recorded margin",
  costs_checked: "Recorded margin · Local costs checked",
};

/** What a trip earned, or lost. */
export function MarginFigure({ margin, size }: { margin: TripChargeMargin; size: number }) {
  const { due } = useRoles();
  const { marginCentavos } = margin;
  // Zero is no loss: 0 keeps the default colour, while -1 centavo gets the colour and the line.
  const isLoss = marginCentavos < 0;
  return (
    <>
      <MoneyFigure size={size} color={isLoss ? due : undefined}>
        {formatPesos(marginCentavos)}
      </MoneyFigure>
      {isLoss && (
        <Line strong color={due}>
          Recorded loss
        </Line>
      )}
    </>
  );
}
