import type { Handlers } from '../../contract/operation.ts';
import type { webServices } from '../../contract/web-services.ts';

const TIMEOUT_MS = 6000;

export const cloudHealth: Handlers<typeof webServices, 'checkCloudHealth'> = {
  async checkCloudHealth() {
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    try {
      const { ok, status, body } = await fetch(`${process.env.TESSALINE_CLOUD_URL?.replace(/\/+$/, '') ?? ''}/health`, { signal });
      body?.cancel().catch(() => {});
      return { ok, status };
    } catch {
      return { ok: false, error: signal.aborted ? 'timeout' : 'unreachable' };
    }
  },
};
