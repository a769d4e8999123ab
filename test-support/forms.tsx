import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState, type ReactElement } from "react";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { ExpenseChoices, type ChoiceRequest } from "../src/ui/kit/expense-choices";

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

export const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
export const tick = () => userEvent.click(screen.getByRole("checkbox"));
export const isTicked = () => screen.getByRole("checkbox").getAttribute("aria-checked") === "true";
export const isEnabled = (name: string) => !screen.getByRole<HTMLButtonElement>("button", { name }).disabled;
export const enter = (label: string, text: string) => userEvent.type(screen.getByLabelText(label), text);
export const entered = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value;

/** Chooses from the list that the field opens. */
export async function pick(field: string, option: string) {
  await press(field);
  await press(option);
}
