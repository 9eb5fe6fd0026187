export interface TileRequest {
  reqId: number;
  url: string;
}

export type TileAnswer = { reqId: number; bitmap: ImageBitmap } | { reqId: number; error: string };

const WORKERS = 2;

/** Fetches and decodes tiles in worker threads, so that panning and zooming never wait for them. */
export class TileLoader {
  private readonly waiting = new Map<number, { resolve(bitmap: ImageBitmap): void; reject(error: Error): void }>();
  private readonly workers = Array.from({ length: WORKERS }, () => this.startWorker());
  private lastReqId = 0;

  fetchTile(url: string): Promise<ImageBitmap> {
    const request: TileRequest = { reqId: ++this.lastReqId, url };
    this.workers[(request.reqId - 1) % WORKERS]!.postMessage(request);
    return new Promise((resolve, reject) => this.waiting.set(request.reqId, { resolve, reject }));
  }

  dispose(): void {
    for (const worker of this.workers) worker.terminate();
    for (const request of this.waiting.values()) request.reject(new Error('disposed'));
    this.waiting.clear();
  }

  private startWorker(): Worker {
    const worker = new Worker(new URL('./loader.worker.ts', import.meta.url), { type: 'module' });
    worker.onerror = event => console.error('tile worker error', event);
    worker.onmessage = ({ data }: MessageEvent<TileAnswer>) => {
      const request = this.waiting.get(data.reqId);
      this.waiting.delete(data.reqId);
      if ('error' in data) request?.reject(new Error(data.error));
      else request?.resolve(data.bitmap);
    };
    return worker;
  }
}
