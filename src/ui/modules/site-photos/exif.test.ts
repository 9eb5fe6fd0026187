import { expect, it } from 'vitest';
import { readExifGps } from './exif.ts';

/** A JPEG head with an APP0 segment, then an EXIF block that places the photo at Toronto's city hall. */
function photo(little: boolean, references = 'NW'): Uint8Array<ArrayBuffer> {
  const head = [0xff, 0xd8, 0xff, 0xe0, 0, 4, 0, 0, 0xff, 0xe1, 0, 0, ...Buffer.from('Exif\0\0')];
  const tiff = new DataView(new ArrayBuffer(124));
  const entry = (offset: number, tag: number, value: number) => {
    tiff.setUint16(offset, tag, little);
    tiff.setUint32(offset + 8, value, little);
  };
  tiff.setUint16(0, little ? 0x4949 : 0x4d4d);
  tiff.setUint32(4, 8, little);
  tiff.setUint16(8, 1, little);
  entry(10, 0x8825, 22);
  tiff.setUint16(22, 4, little);
  for (const [index, value] of [0, 76, 0, 100].entries()) entry(24 + index * 12, index + 1, value);
  tiff.setUint8(32, references.charCodeAt(0));
  tiff.setUint8(56, references.charCodeAt(1));
  for (const [index, value] of [43, 1, 39, 1, 1152, 100, 79, 1, 22, 1, 594, 10].entries()) tiff.setUint32(76 + index * 4, value, little);
  return new Uint8Array([...head, ...new Uint8Array(tiff.buffer)]);
}

it.each([
  [true, 'NW', 43.6532, -79.38317],
  [false, 'SE', -43.6532, 79.38317],
])('reads the position (little-endian: %s, %s)', (little, references, lat, lon) => {
  expect(readExifGps(photo(little, references).buffer)).toEqual({ lat: expect.closeTo(lat, 5), lon: expect.closeTo(lon, 5) });
});

it.each([
  ['another kind of file', photo(true).with(0, 0x89)],
  ['a first APP1 segment that is not EXIF', photo(true).with(12, 0x68)],
  ['a file that is cut short', photo(true).slice(0, 100)],
  ['an empty file', new Uint8Array()],
])('%s has no position', (_name, bytes) => {
  expect(readExifGps(bytes.buffer)).toBeUndefined();
});
