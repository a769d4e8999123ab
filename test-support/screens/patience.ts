import { configure } from "@testing-library/react";

// A screen is looked for until it shows: on a busy machine that takes longer than the usual second.
configure({ asyncUtilTimeout: 20_000 });

// Code that comes later waits for the letters of a page, and this one has none.
Object.assign(document, { fonts: { ready: Promise.resolve() } });
