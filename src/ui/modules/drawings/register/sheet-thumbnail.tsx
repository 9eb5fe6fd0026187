import { FileText } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Row } from '../../../../schema/tables.ts';
import { useNear } from '../use-near.ts';
import { loadSheetPdf } from '../viewer/documents.ts';

const THUMBNAIL_CACHE_LIMIT = 200;
const WIDEST_PX = 220;

/** PNG data URLs by sheet id. The oldest is evicted first. */
const thumbnailCache = new Map<string, string>();

/** Does not use the viewer's document cache, since a grid of previews would evict the sheets that are being read. */
async function makeThumbnail(sheetId: string): Promise<string> {
  const pdf = await loadSheetPdf(sheetId);
  try {
    const page = await pdf.getPage(1);
    const viewport = page.getViewport({ scale: Math.min(0.6, WIDEST_PX / page.getViewport({ scale: 1 }).width) });
    const canvas = Object.assign(document.createElement('canvas'), {
      width: Math.ceil(viewport.width),
      height: Math.ceil(viewport.height),
    });
    await page.render({ canvas, viewport }).promise;
    const picture = canvas.toDataURL();
    thumbnailCache.set(sheetId, picture);
    if (thumbnailCache.size > THUMBNAIL_CACHE_LIMIT) thumbnailCache.delete(thumbnailCache.keys().next().value!);
    return picture;
  } finally {
    void pdf.destroy();
  }
}

/** The sheet's first page, drawn when its card comes near the view. */
export function SheetThumbnail({ sheet: { id, sheet_number, width_pt, height_pt } }: { sheet: Row<'drawing_sheets'> }) {
  const box = useRef<HTMLSpanElement>(null);
  const isSeen = useNear(box, { margin: 300, within: '.screen', once: true });
  const [picture, setPicture] = useState(thumbnailCache.get(id));
  const [failed, setFailed] = useState(false);
  useEffect(() => {
    if (isSeen && !picture) makeThumbnail(id).then(setPicture, () => setFailed(true));
  }, [id, isSeen, picture]);

  const heightRatio = width_pt && height_pt ? Math.min(1.6, Math.max(0.6, height_pt / width_pt)) : 1.3;
  return (
    <span ref={box} className="sheet-thumbnail" style={{ aspectRatio: `1 / ${heightRatio}` }}>
      {picture && <img src={picture} alt={sheet_number || 'Sheet'} />}
      {failed && (
        <>
          <FileText />
          Preview unavailable
        </>
      )}
      {!picture && !failed && <span className="spinner" />}
    </span>
  );
}
