import { type RefObject, useEffect, useState } from 'react';

interface NearOptions {
  /** How far beyond the visible part counts as near, in pixels. */
  margin: number;
  /** A selector for the enclosing element that scrolls. */
  within: string;
  /** Stays true after the first time. */
  once?: true;
}

/** Whether an element is in view or about to be. */
export function useNear(element: RefObject<HTMLElement | null>, { margin, within, once }: NearOptions): boolean {
  const [isNear, setIsNear] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        const { isIntersecting } = entries.at(-1)!;
        if (isIntersecting || !once) setIsNear(isIntersecting);
      },
      { root: element.current!.closest(within), rootMargin: `${margin}px` },
    );
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element, margin, within, once]);
  return isNear;
}
