import { errorText } from '../core/errors.ts';

export const NO_PASSWORD = 'No mail password is stored for this computer — type it in Settings → Email';

/** Matched against the error's code and text: the SMTP library replaces the system's code by one of its own. */
const EXPLANATIONS: [RegExp, string][] = [
  [/ETIMEDOUT|ETIMEOUT|CONNECT_TIMEOUT|GREETING_TIMEOUT/, 'The mail server did not answer in time'],
  [/ENOTFOUND|EAI_AGAIN|EDNS/, 'The mail server was not found — check its name and your internet connection'],
  [/ECONNREFUSED/, 'The mail server refused the connection — check its name and port'],
  [/ECONNRESET|EPIPE|NoConnection|Connection closed|Unexpected close/, 'The mail server dropped the connection'],
  [/^EAUTH Missing credentials/, NO_PASSWORD],
  [/^EAUTH Invalid login/, 'The mail server refused the sign-in — check the user name and password in Settings → Email'],
  [/^ETLS/, 'The mail server offers no encryption, so your password was not sent'],
  [
    /altnames|self.signed certificate|certificate has expired|unable to (verify|get).*certificate/,
    "The mail server's certificate is not trusted",
  ],
];
const NOT_TLS = /SSL routines.*(wrong version number|packet length too long)/;

/** A readable message for a failed connection, followed by the library's message for the server's administrator. */
function connectionErrorText(error: unknown): string {
  const text = errorText(error).trim();
  if (NOT_TLS.test(text))
    return 'The mail server does not use SSL/TLS on this port — it belongs to port 465 for sending and 993 for reading';
  const signature = `${(error as NodeJS.ErrnoException).code} ${text}`;
  const [, explanation] = EXPLANATIONS.find(([pattern]) => pattern.test(signature)) ?? [];
  return explanation ? `${explanation} (${text})` : text;
}

/**
 * Rethrows a mail library's error as a sentence for the user. A server that is down or refuses is no bug, so it is logged as one
 * line, without a stack trace. The library's error is not kept as the cause: it can hold the command sent, with the password.
 */
export function throwExplained(error: unknown, addition = ''): never {
  // The IMAP library reports every refusal as "Command failed" and keeps the server's words apart.
  const explained = new Error(((error as { responseText?: string }).responseText || connectionErrorText(error)) + addition);
  explained.stack = explained.message;
  throw explained;
}
