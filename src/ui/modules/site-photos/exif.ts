interface Coordinates {
  lat: number;
  lon: number;
}

const START_OF_IMAGE = 0xffd8;
const APP1 = 0xffe1;
/** "Exif" in ASCII. */
const EXIF = 0x45786966;
const LITTLE_ENDIAN = 0x4949;
const TAGS = { gpsDirectory: 0x8825, latitudeReference: 1, latitude: 2, longitudeReference: 3, longitude: 4 };

/** Where the TIFF header of the first APP1 segment begins, when that segment holds EXIF data. */
function findTiffHeader(file: DataView): number | undefined {
  if (file.getUint16(0) !== START_OF_IMAGE) return undefined;
  for (let offset = 2; file.getUint8(offset) === 0xff; offset += 2 + file.getUint16(offset + 2)) {
    if (file.getUint16(offset) === APP1) return file.getUint32(offset + 4) === EXIF ? offset + 10 : undefined;
  }
  return undefined;
}

function readPosition(tiff: DataView): Coordinates | undefined {
  const little = tiff.getUint16(0) === LITTLE_ENDIAN;
  const long = (offset: number) => tiff.getUint32(offset, little);
  /** Each entry's tag, with the offset of its value field. */
  const directory = (start: number) =>
    Array.from({ length: tiff.getUint16(start, little) }, (_, index) => start + 2 + index * 12).map(
      entry => [tiff.getUint16(entry, little), entry + 8] as const,
    );

  const pointer = directory(long(4)).find(([tag]) => tag === TAGS.gpsDirectory);
  const gps = new Map(pointer && directory(long(pointer[1])));
  if (!gps.has(TAGS.latitude) || !gps.has(TAGS.longitude)) return undefined;

  const coordinate = (tag: number, referenceTag: number, negative: string) => {
    const start = long(gps.get(tag)!);
    const [degrees, minutes, seconds] = [0, 8, 16].map(step => long(start + step) / long(start + step + 4));
    const reference = gps.get(referenceTag);
    const sign = reference !== undefined && tiff.getUint8(reference) === negative.charCodeAt(0) ? -1 : 1;
    return sign * (degrees + minutes / 60 + seconds / 3600);
  };
  return { lat: coordinate(TAGS.latitude, TAGS.latitudeReference, 'S'), lon: coordinate(TAGS.longitude, TAGS.longitudeReference, 'W') };
}

/** The position that a camera wrote into a JPEG file. Any other or damaged file has none; a coordinate may be not finite. */
export function readExifGps(bytes: ArrayBuffer): Coordinates | undefined {
  try {
    const header = findTiffHeader(new DataView(bytes));
    return header === undefined ? undefined : readPosition(new DataView(bytes, header));
  } catch {
    // An offset that points outside the file.
    return undefined;
  }
}
