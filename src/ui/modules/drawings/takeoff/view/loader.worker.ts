import type { TileAnswer, TileRequest } from './loader.ts';

const answer = (message: TileAnswer, transfer: Transferable[] = []) => postMessage(message, { transfer });

addEventListener('message', async ({ data: { reqId, url } }: MessageEvent<TileRequest>) => {
  try {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const bitmap = await createImageBitmap(await response.blob(), { premultiplyAlpha: 'none', colorSpaceConversion: 'none' });
    answer({ reqId, bitmap }, [bitmap]);
  } catch (error) {
    answer({ reqId, error: error instanceof Error ? error.message : String(error) });
  }
});
