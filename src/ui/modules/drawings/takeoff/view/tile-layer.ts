import type { PageMeta } from '../../../../../contract/tile.ts';
import { api } from '../../../../api.ts';
import type { Camera, Size } from '../plane/camera.ts';
import { chooseLOD, tileWorldRect, visibleTiles } from '../plane/levels.ts';
import { TileCache } from './cache.ts';
import { TileLoader } from './loader.ts';
import { GLRenderer } from './renderer.ts';

/** The picture of the page: the level of detail that fits the zoom, over the coarsest one, which shows until the tiles have arrived. */
export class TileLayer {
  private readonly renderer: GLRenderer;
  private readonly loader: TileLoader;
  private readonly cache: TileCache<WebGLTexture>;
  private levels: PageMeta['levels'] = [];
  private levelIndex = -1;

  constructor(
    canvas: HTMLCanvasElement,
    private readonly projectKey: string,
    onDirty: () => void,
  ) {
    this.renderer = new GLRenderer(canvas, { onLost: () => this.cache.clear(), onRestored: onDirty });
    this.loader = new TileLoader();
    this.cache = new TileCache({ loader: this.loader, gpu: this.renderer, onDirty });
  }

  showPage(levels: PageMeta['levels']): void {
    this.cache.flushPending();
    this.levels = levels;
    this.levelIndex = -1;
  }

  draw(cam: Camera, viewport: Size): void {
    if (!this.renderer.beginFrame(cam, viewport)) return;
    this.levelIndex = chooseLOD(this.levels, cam.zoom, this.levelIndex);
    const tilesOf = (level: PageMeta['levels'][number] | undefined, buffer: number) =>
      (level ? visibleTiles(level, cam, viewport, buffer) : []).flatMap(tile => {
        const path = level!.tilePaths[`${tile.col}:${tile.row}`];
        return path ? { url: api.tile.buildTileUrl(this.projectKey, path), rect: tileWorldRect(level!, tile) } : [];
      });
    const tiles = [...tilesOf(this.levels[0], 0), ...(this.levelIndex > 0 ? tilesOf(this.levels[this.levelIndex], 1) : [])];
    this.cache.beginFrame(tiles.map(({ url }) => url));
    for (const { url, rect } of tiles) {
      const texture = this.cache.get(url);
      if (texture) this.renderer.drawTile(texture, rect);
    }
  }

  dispose(): void {
    this.cache.clear();
    this.loader.dispose();
    this.renderer.dispose();
  }
}
