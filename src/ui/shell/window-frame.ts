import { useEffect, useState } from 'react';

interface Overlay extends EventTarget {
  visible: boolean;
  getTitlebarAreaRect(): DOMRect;
}

/** Pixels that a title bar of the system's own takes at least. */
const TITLE_BAR = 20;

function measure(): { inset: number; controls: boolean } {
  const overlay = (navigator as { windowControlsOverlay?: Overlay }).windowControlsOverlay;
  const area = overlay?.visible ? overlay.getTitlebarAreaRect() : undefined;
  const inset = area ? Math.max(0, window.innerWidth - area.right) : 0;
  // The widths tell how far the page is zoomed.
  const page = (window.innerHeight * window.outerWidth) / window.innerWidth;
  const framed = window.outerHeight - page >= TITLE_BAR;
  return { inset, controls: inset === 0 && !framed };
}

/**
 * Whether the title bar draws minimise, maximise and close itself: not where the system's buttons lie over it (`inset`
 * is the room they take at its right end), nor where the system frames the window with a title bar and buttons of its own.
 */
export function useOwnControls(): { inset: number; controls: boolean } {
  const [frame, setFrame] = useState(measure);
  useEffect(() => {
    const again = () => setFrame(measure());
    const overlay = (navigator as { windowControlsOverlay?: Overlay }).windowControlsOverlay;
    window.addEventListener('resize', again);
    overlay?.addEventListener('geometrychange', again);
    return () => {
      window.removeEventListener('resize', again);
      overlay?.removeEventListener('geometrychange', again);
    };
  }, []);
  return frame;
}
