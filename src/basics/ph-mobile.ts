/** A Philippine mobile number as "+63" and ten digits, however it was typed; null for any other text. */
export function phMobile(text: string): string | null {
  const [, number] = /^(?:\+63|63|0)(9\d{9})$/.exec(text.replace(/[\s()-]/g, "")) ?? [];
  return number ? `+63${number}` : null;
}
