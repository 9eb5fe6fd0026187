const DEFAULT_GPU_BUDGET_BYTES = 256 * 2 ** 20;
const DEFAULT_RAM_BUDGET_BYTES = 128 * 2 ** 20;
const MAX_TEXTURE_UPLOADS_PER_FRAME = 2;

interface CacheOptions<Texture> {
  loader: { fetchTile(url: string): Promise<ImageBitmap> };
  gpu: { createTexture(bitmap: ImageBitmap): Texture; deleteTexture(texture: Texture): void };
  /** Another frame is needed: a tile has arrived, or waits for its upload. */
  onDirty(): void;
  gpuBudget?: number;
  ramBudget?: number;
}

/** Holds the decoded image until its upload, then the texture. */
interface Entry<Texture> {
  bitmap?: ImageBitmap;
  texture?: Texture;
  bytes: number;
  lastUsedAt: number;
}

/** An LRU cache of tiles by URL. The URL contains a new key each time a project is opened, so it never returns another drawing's tile. */
export class TileCache<Texture> {
  private readonly entries = new Map<string, Entry<Texture>>();
  /** URLs being fetched. `flushPending` replaces the set, by which a running fetch sees that its tile is no longer wanted. */
  private pending = new Set<string>();
  private pinned: ReadonlySet<string> = new Set();
  private gpuBytes = 0;
  private ramBytes = 0;
  private uploadsThisFrame = 0;
  private clock = 0;

  constructor(private readonly options: CacheOptions<Texture>) {}

  /** `pinned` are the tiles that the frame wants. Eviction spares them, also those that arrive only later. */
  beginFrame(pinned: Iterable<string>): void {
    this.uploadsThisFrame = 0;
    this.pinned = new Set(pinned);
  }

  /** The tile's texture, or undefined while it is fetched or uploaded. `onDirty` then tells when to ask again. */
  get(url: string): Texture | undefined {
    const entry = this.entries.get(url);
    if (!entry) {
      if (!this.pending.has(url)) void this.fetch(url);
      return undefined;
    }
    entry.lastUsedAt = ++this.clock;
    if (entry.bitmap && this.uploadsThisFrame < MAX_TEXTURE_UPLOADS_PER_FRAME) this.upload(entry, entry.bitmap);
    if (entry.bitmap) this.options.onDirty();
    return entry.texture;
  }

  /** Tiles still on their way are discarded when they arrive; those already held stay. */
  flushPending(): void {
    this.pending = new Set();
  }

  clear(): void {
    this.flushPending();
    for (const [url, entry] of this.entries) this.drop(url, entry);
  }

  private async fetch(url: string): Promise<void> {
    const generation = this.pending.add(url);
    // A failed tile leaves the coarser level showing, and the next frame that wants it asks again.
    const bitmap = await this.options.loader.fetchTile(url).catch(() => undefined);
    generation.delete(url);
    if (!bitmap || generation !== this.pending) return bitmap?.close();
    const bytes = bitmap.width * bitmap.height * 4;
    this.entries.set(url, { bitmap, bytes, lastUsedAt: ++this.clock });
    this.ramBytes += bytes;
    this.evictIfNeeded();
    this.options.onDirty();
  }

  private upload(entry: Entry<Texture>, bitmap: ImageBitmap): void {
    entry.texture = this.options.gpu.createTexture(bitmap);
    entry.bitmap = undefined;
    bitmap.close();
    this.ramBytes -= entry.bytes;
    this.gpuBytes += entry.bytes;
    this.uploadsThisFrame++;
  }

  private evictIfNeeded(): void {
    const { gpuBudget = DEFAULT_GPU_BUDGET_BYTES, ramBudget = DEFAULT_RAM_BUDGET_BYTES } = this.options;
    const isOverBudget = () => this.gpuBytes > gpuBudget || this.ramBytes > ramBudget;
    if (!isOverBudget()) return;
    const oldestFirst = [...this.entries].filter(([url]) => !this.pinned.has(url)).sort(([, a], [, b]) => a.lastUsedAt - b.lastUsedAt);
    for (const [url, entry] of oldestFirst) if (isOverBudget()) this.drop(url, entry);
  }

  private drop(url: string, { bitmap, texture, bytes }: Entry<Texture>): void {
    this.entries.delete(url);
    if (bitmap) {
      bitmap.close();
      this.ramBytes -= bytes;
    } else {
      this.options.gpu.deleteTexture(texture!);
      this.gpuBytes -= bytes;
    }
  }
}
