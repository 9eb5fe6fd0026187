import type { Served } from '../platform/page-server.ts';
import { accessOf, refusal } from '../service/accounts/access.ts';
import { errorText } from '../service/core/errors.ts';
import { sheetFile } from '../service/drawings/files.ts';
import { isFile } from '../service/files/copying.ts';
import { assertShown } from '../service/files/dialogs.ts';

/** Serves a user's picture or document over HTTP, by `path` or by drawing `sheet`. Drawing sets are too large to send as JSON. */
export function shownFile({ pathname, searchParams }: URL, session: string | undefined): Served | undefined {
  if (pathname !== '/file') return undefined;
  try {
    const refused = refusal('read', accessOf(session));
    if (refused) return { refused: refused.text };
    const sheet = searchParams.get('sheet');
    const file = sheet ? sheetFile(sheet) : assertShown(searchParams.get('path'));
    return file && isFile(file) ? { file } : { refused: 'The file is no longer there.' };
  } catch (error) {
    return { refused: errorText(error) };
  }
}
