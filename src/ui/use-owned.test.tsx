import { act, cleanup, render } from "@testing-library/react";
import { StrictMode } from "react";
import { afterEach, expect, test } from "vitest";
import { useOwned } from "./use-owned";

afterEach(cleanup);

test("a screen makes one controller for each key, and leaves none behind", async () => {
  const made: string[] = [];
  const disposed: string[] = [];
  function Account({ customer }: { customer: string }) {
    const controller = useOwned(() => {
      made.push(customer);
      return { customer, dispose: () => void disposed.push(customer) };
    }, customer);
    return controller.customer;
  }
  const show = (customer: string) => (
    <StrictMode>
      <Account customer={customer} />
    </StrictMode>
  );

  const { container, rerender, unmount } = render(show("a"));
  await act(async () => rerender(show("a")));
  expect([container.textContent, made, disposed]).toEqual(["a", ["a"], []]);
  await act(async () => rerender(show("b")));
  expect([container.textContent, made, disposed]).toEqual(["b", ["a", "b"], ["a"]]);
  await act(async () => unmount());
  expect(disposed).toEqual(["a", "b"]);
});
