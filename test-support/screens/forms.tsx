import { render } from "@testing-library/react";
import { useState, type ReactElement } from "react";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { ExpenseChoices, type ChoiceRequest } from "../../src/ui/kit/choices/expense-choices";
import { press } from "./hands";

/** Shows a form as its screen would, with the lists that it asks for. */
export function showForm(form: (choose: (request: ChoiceRequest) => void) => ReactElement) {
  function FormScreen() {
    const [choice, choose] = useState<ChoiceRequest | null>(null);
    return (
      <>
        {form(choose)}
        {choice && <ExpenseChoices choice={choice} close={() => choose(null)} />}
      </>
    );
  }
  return render(<FormScreen />, { wrapper: SafeAreaProvider });
}

/** Chooses from the list that the field opens. */
export async function pick(field: string, option: string) {
  await press(field);
  await press(option);
}
