import { configure } from "@testing-library/react";
import { PATIENCE_MS } from "../patience";

configure({ asyncUtilTimeout: PATIENCE_MS });

// Code that comes later waits for the letters of a page, and this one has none.
Object.assign(document, { fonts: { ready: Promise.resolve() } });
