/** Undefined for what is no JSON. The parser's own error would quote from the text, which may hold a secret. */
export function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
