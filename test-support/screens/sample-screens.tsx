import { act, screen } from "@testing-library/react";
import { router, Stack, useIsFocused } from "expo-router";
import type { ComponentType } from "react";
import { Text } from "react-native";
import { PaperProvider } from "react-native-paper";
import { DialogHost } from "../../src/platform/dialogs";
import { SamplePhotos } from "../../src/screens/sample-cost/sample-evidence";
import { OpenSampleBook } from "../../src/screens/sample-workspace/use-sample-book";
import type { SampleBook } from "../workspaces/sample-book";
import { renderRoutes } from "./router";

export interface OpenedSample {
  /** The routes that this one leads to. */
  others?: Readonly<Record<string, ComponentType>>;
  /** What the route shows once it has read the book. */
  opened?: RegExp;
}

/** Opens a route of the sample company's money above the menu that leads there, once it has read this book. */
export async function openSample(
  book: SampleBook,
  path: `/${string}`,
  Route: ComponentType,
  {
    others,
    opened = /^(Local \w+ records checked|Original request retained|Office recovery|A )/,
  }: OpenedSample = {},
) {
  const name = path.slice(1).split("?")[0]!;
  const Layout = () => (
    <PaperProvider>
      <OpenSampleBook value={book.open}>
        <SamplePhotos value={book.expensePhotos}>
          <Stack />
        </SamplePhotos>
      </OpenSampleBook>
      <DialogHost />
    </PaperProvider>
  );
  const Menu = () => useIsFocused() && <Text>The sample menu</Text>;
  renderRoutes({ _layout: Layout, index: Menu, [name]: Route, ...others });
  // `push` loads the file of the route, which may take a moment.
  act(() => router.push(path as "/"));
  await screen.findByText(opened);
}

/** The phone's own way back. */
export const goBack = () => act(() => router.back());
export const isLeft = () => screen.queryByText("The sample menu") !== null;
