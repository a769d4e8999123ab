import { configure } from "@testing-library/react";
import { PATIENCE_MS } from "../patience";

configure({ asyncUtilTimeout: PATIENCE_MS });

// Code that is fetched later waits for the page's fonts. The page of a test has no fonts to wait for.
Object.assign(document, { fonts: { ready: Promise.resolve() } });
