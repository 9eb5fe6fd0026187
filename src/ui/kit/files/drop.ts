import { type DragEvent, useState } from 'react';

/** Makes an element a drop zone for files: returns its drag-over state and its event handlers. */
export function useDrop(onFiles: (files: File[]) => unknown) {
  const [over, setOver] = useState(false);
  const listeners = {
    onDragOver(event: DragEvent) {
      event.preventDefault();
      setOver(true);
    },
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      event.preventDefault();
      setOver(false);
      const files = [...event.dataTransfer.files];
      if (files.length > 0) onFiles(files);
    },
  };
  return [over, listeners] as const;
}
