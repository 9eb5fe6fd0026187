import { useRef } from 'react';
import { ActionButton, useBusy } from '../../../kit/index.ts';

interface PickFilesProps extends Omit<Parameters<typeof ActionButton>[0], 'run'> {
  accept: string;
  multiple?: boolean;
  onPick: (files: File[]) => Promise<unknown>;
}

/** A button that opens the file picker, and is disabled while what was picked is read. */
export function PickFiles({ accept, multiple, onPick, disabled, ...button }: PickFilesProps) {
  const input = useRef<HTMLInputElement>(null);
  const [read, reading] = useBusy(onPick);
  return (
    <>
      <ActionButton {...button} disabled={disabled || reading} run={() => input.current!.click()} />
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        multiple={multiple}
        onChange={({ target }) => {
          const files = [...(target.files ?? [])];
          // Else the same file could not be picked again.
          target.value = '';
          if (files.length > 0) void read(files);
        }}
      />
    </>
  );
}
