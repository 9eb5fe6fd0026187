import type { Handlers } from '../../contract/operation.ts';
import type { ListedPhoto, site } from '../../contract/site.ts';
import { rowById, rows, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

const THUMBNAIL_SIDE = 400;
/** No thumbnail is this long as a data URL; older versions stored the whole picture in its place. */
const LONGEST_THUMBNAIL = 200_000;

/** Null for a picture that cannot be decoded. The picture library is loaded late, since it would slow each start down. */
async function thumbnailOf(dataUrl: string): Promise<string | null> {
  try {
    const { default: sharp } = await import('sharp');
    const reduced = await sharp(Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'))
      .rotate()
      .resize(THUMBNAIL_SIDE, THUMBNAIL_SIDE, { fit: 'inside', withoutEnlargement: true })
      .webp({ quality: 70 })
      .toBuffer();
    return `data:image/webp;base64,${reduced.toString('base64')}`;
  } catch {
    return null;
  }
}

/** Reads only columns of `idx_site_photos_gallery`: in the table they lie behind megabytes of picture. */
const listed = (project: number) =>
  rows<ListedPhoto & { oversized: number }>(
    `select id, project_id, taken_at, is_360, gps_lat, gps_lon, scope, phase, tags, notes,
       octet_length(thumbnail_path) > @longest as oversized,
       iif(octet_length(thumbnail_path) > @longest, null, thumbnail_path) as thumbnail_path
     from site_photos where project_id = @project order by taken_at desc, id desc limit 500`,
    { project, longest: LONGEST_THUMBNAIL },
  );

export const sitePhotos: Handlers<typeof site, 'getSitePhotos' | 'getSitePhoto' | 'saveSitePhoto'> = {
  async getSitePhotos(project) {
    const photos: ListedPhoto[] = [];
    for (const { oversized, ...photo } of listed(project)) {
      if (oversized) {
        photo.thumbnail_path = await thumbnailOf(rowById('site_photos', photo.id)?.thumbnail_path ?? '');
        run(
          'update site_photos set photo_path = coalesce(photo_path, thumbnail_path), thumbnail_path = ? where id = ?',
          photo.thumbnail_path,
          photo.id,
        );
      }
      photos.push(photo);
    }
    return photos;
  },
  getSitePhoto: id => rowById('site_photos', id) ?? null,
  async saveSitePhoto(photo) {
    const reduced = photo.photo_path ? { thumbnail_path: await thumbnailOf(photo.photo_path) } : {};
    return upsert('site_photos', { ...photo, ...reduced }, photo.id);
  },
};
