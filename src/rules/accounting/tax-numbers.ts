/** Canada Revenue Agency business numbers and SINs. Each ends in a Luhn check digit. */

type Typed = string | null | undefined;

export const digitsOf = (text: Typed): string => (text ?? '').replace(/\D/g, '');

function isValidNineDigits(text: Typed): boolean {
  const digits = digitsOf(text);
  if (digits.length !== 9) return false;
  let sum = 0;
  for (const [index, digit] of [...digits].entries()) {
    const value = Number(digit) * (index % 2 === 1 ? 2 : 1);
    sum += value > 9 ? value - 9 : value;
  }
  return sum % 10 === 0;
}

/** Blanks and hyphens between the digits do not matter. */
export const isValidSin = isValidNineDigits;
const isValidBn9 = isValidNineDigits;

const isBn15 = (form: RegExp) => (text: Typed) => form.test(text ?? '') && isValidBn9(text?.slice(0, 9));

/** Information returns are filed under an RZ program account. */
export const isValidFilerBn15 = isBn15(/^\d{9}RZ\d{4}$/i);
export const isValidRecipientBn15 = isBn15(/^\d{9}R[PZTCM]\d{4}$/i);
