import type { Served } from '../platform/page-server.ts';
import { accessOf, refusal } from '../service/accounts/access.ts';
import { asCaller, type Connection } from '../service/core/caller.ts';
import { errorText } from '../service/core/errors.ts';
import { sheetFile } from '../service/drawings/files.ts';
import { pathToShow } from '../service/files/opening.ts';

/** Serves a user's picture or document over HTTP, by `path` or by drawing `sheet`. Drawing sets are too large to send as JSON. */
export async function shownFile({ pathname, searchParams }: URL, connection: Connection = {}): Promise<Served | undefined> {
  if (pathname !== '/file') return undefined;
  try {
    const refused = refusal('read', accessOf(connection.token));
    if (refused) return { refused: refused.text };
    const sheet = searchParams.get('sheet');
    const file = sheet
      ? sheetFile(sheet)
      : await asCaller({ connection, window: connection.window }, () => pathToShow(searchParams.get('path')));
    return file ? { file } : { refused: sheet ? 'The file is no longer there.' : 'This file was added on another computer.' };
  } catch (error) {
    return { refused: errorText(error) };
  }
}
