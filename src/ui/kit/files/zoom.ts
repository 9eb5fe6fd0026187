/** Clamps a zoom factor to between 0.25 and 4. */
export const zoomFactor = (wanted: number): number => Math.min(4, Math.max(0.25, Math.round(wanted * 100) / 100));

/** Runs `resize` and keeps the centre of the scroll area in place. */
export function keepMiddle(area: HTMLElement, resize: () => void): void {
  const { clientWidth, clientHeight } = area;
  const x = (area.scrollLeft + clientWidth / 2) / area.scrollWidth;
  const y = (area.scrollTop + clientHeight / 2) / area.scrollHeight;
  resize();
  area.scrollTo(x * area.scrollWidth - clientWidth / 2, y * area.scrollHeight - clientHeight / 2);
}
