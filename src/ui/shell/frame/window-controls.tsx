import { Copy, Minus, Square, X } from 'lucide-react';

declare global {
  /** Whether the system draws a title bar with buttons around the window. */
  var __TESSALINE_FRAMED__: boolean | undefined;
}

interface Controls {
  maximized?: boolean;
  minimize: () => unknown;
  maximize: () => unknown;
  close: () => unknown;
}

/** Minimise, maximise and close, where the system has no such buttons. */
export function WindowControls({ maximized, minimize, maximize, close }: Controls) {
  if (globalThis.__TESSALINE_FRAMED__) return null;
  const buttons = [
    { label: 'Minimize', icon: <Minus />, run: minimize },
    { label: maximized ? 'Restore Down' : 'Maximize', icon: maximized ? <Copy /> : <Square />, run: maximize },
    { label: 'Close', icon: <X />, run: close },
  ];
  return (
    <div className="window-controls">
      {buttons.map(({ label, icon, run }) => (
        <button
          key={label}
          type="button"
          title={label}
          aria-label={label}
          className={label === 'Close' ? 'close' : undefined}
          onClick={() => run()}
        >
          {icon}
        </button>
      ))}
    </div>
  );
}
