import { hostedBackendInUse } from '../service/accounts/hosted-backend.ts';

const FONTS = { styles: 'https://fonts.googleapis.com', files: 'https://fonts.gstatic.com' };
const FORECAST = 'https://api.open-meteo.com';

/** The origin of an optional service, if configured. */
function originOf(address = ''): string[] {
  try {
    return [new URL(address).origin];
  } catch {
    return [];
  }
}

/** The renderer of PDF files decodes scans with WebAssembly. A worker goes by the policy of its own file, so that no page has to allow it. */
const PDF_WORKER = /^\/assets\/pdf\.worker\./;

/** The Content Security Policy and related headers: pages may reach their own files and these few services only. */
export function securityHeaders(path = ''): Record<string, string> {
  const policy: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", 'blob:', ...(PDF_WORKER.test(path) ? ["'wasm-unsafe-eval'"] : [])],
    'worker-src': ["'self'", 'blob:'],
    'style-src': ["'self'", "'unsafe-inline'", FONTS.styles],
    'img-src': ["'self'", 'data:', 'blob:'],
    'font-src': ["'self'", 'data:', FONTS.files],
    'connect-src': ["'self'", ...originOf(process.env.TESSALINE_CLOUD_URL), ...originOf(hostedBackendInUse().address), FORECAST],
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
