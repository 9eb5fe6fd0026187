const FONTS = { styles: 'https://fonts.googleapis.com', files: 'https://fonts.gstatic.com' };
const FORECAST = 'https://api.open-meteo.com';

/** The maker's web API, when this installation has one. */
function cloudOrigin(): string[] {
  try {
    return [new URL(process.env.TESSALINE_CLOUD_URL ?? '').origin];
  } catch {
    return [];
  }
}

/** What the application's pages may load and reach: their own files and these few services. */
export function securityHeaders(): Record<string, string> {
  const policy: Record<string, string[]> = {
    'default-src': ["'self'"],
    // Decoders of scanned pages are WebAssembly.
    'script-src': ["'self'", 'blob:', "'wasm-unsafe-eval'"],
    'worker-src': ["'self'", 'blob:'],
    'style-src': ["'self'", "'unsafe-inline'", FONTS.styles],
    'img-src': ["'self'", 'data:', 'blob:'],
    'font-src': ["'self'", 'data:', FONTS.files],
    'connect-src': ["'self'", ...cloudOrigin(), FORECAST],
    'frame-src': ["'none'"],
    'object-src': ["'none'"],
    'base-uri': ["'self'"],
    'form-action': ["'none'"],
  };
  return {
    'Content-Security-Policy': Object.entries(policy)
      .map(([directive, sources]) => `${directive} ${sources.join(' ')};`)
      .join(' '),
    'X-Content-Type-Options': 'nosniff',
    'X-Frame-Options': 'DENY',
    'Referrer-Policy': 'no-referrer',
  };
}
