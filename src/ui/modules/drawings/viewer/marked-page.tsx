import { useEffect, useState } from 'react';
import { MarksCanvas, type MarksCanvasProps } from './marks-canvas.tsx';
import { PagePicture, type PagePictureProps } from './page-picture.tsx';
import { displaySize } from './zoom.ts';

const DRAW_AFTER_MS = 150;

type MarkedPageProps = PagePictureProps & Omit<MarksCanvasProps, 'size'>;

/** Fills its parent with a page and its marks. Rendering is debounced: while the zoom changes, both are only stretched. */
export function MarkedPage({ page, zoom, fast, onSettled, ...marks }: MarkedPageProps) {
  const [drawnZoom, setDrawnZoom] = useState(zoom);
  useEffect(() => {
    const timer = setTimeout(() => setDrawnZoom(zoom), DRAW_AFTER_MS);
    return () => clearTimeout(timer);
  }, [zoom]);
  return (
    <>
      <PagePicture page={page} zoom={drawnZoom} fast={fast} onSettled={onSettled} />
      <MarksCanvas size={displaySize(page.getViewport({ scale: 1 }), drawnZoom)} {...marks} />
    </>
  );
}
