/** Factors of pictures and pages, from a quarter to four times. */
export const zoomFactor = (wanted: number): number => Math.min(4, Math.max(0.25, Math.round(wanted * 100) / 100));

/** Changes the size of what scrolls in an area, and leaves in its middle what was there. */
export function keepMiddle(area: HTMLElement, resize: () => void): void {
  const { clientWidth, clientHeight } = area;
  const x = (area.scrollLeft + clientWidth / 2) / area.scrollWidth;
  const y = (area.scrollTop + clientHeight / 2) / area.scrollHeight;
  resize();
  area.scrollTo(x * area.scrollWidth - clientWidth / 2, y * area.scrollHeight - clientHeight / 2);
}
