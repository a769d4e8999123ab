/** The whole body, or null as soon as it is longer than this. The caller then reads the rest, or leaves it. */
export async function readCapped(
  { headers, body }: Pick<Request | Response, "headers" | "body">,
  mostBytes: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  if (Number(headers.get("content-length")) > mostBytes) return null;
  const chunks: Uint8Array[] = [];
  let length = 0;
  const reader = body?.getReader();
  for (let next = await reader?.read(); next && !next.done; next = await reader?.read()) {
    length += next.value.length;
    if (length > mostBytes) {
      reader?.releaseLock();
      return null;
    }
    chunks.push(next.value);
  }
  const bytes = new Uint8Array(length);
  let place = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, place);
    place += chunk.length;
  }
  return bytes;
}
