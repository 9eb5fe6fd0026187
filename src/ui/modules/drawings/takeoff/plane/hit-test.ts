import { type Camera, worldDistance } from './camera.ts';
import { boxOf, closestPointOnSegment, dist, inBox, type Point, pointInPolygon, segments } from './geometry.ts';
import { type TakeoffObject, traitsOf } from './kinds.ts';

const VERTEX_TOL_PX = 12;
const SEGMENT_TOL_PX = 14;
const COUNT_TOL_PX = 16;

/** The first vertex within reach, of the newest object that has one. */
export function hitVertex(
  point: Point,
  cam: Camera,
  objects: readonly TakeoffObject[],
): { object: TakeoffObject; ptIdx: number } | undefined {
  const tolerance = worldDistance(VERTEX_TOL_PX, cam);
  for (const object of objects.toReversed()) {
    const ptIdx = object.points.findIndex(vertex => dist(point, vertex) <= tolerance);
    if (ptIdx >= 0) return { object, ptIdx };
  }
  return undefined;
}

/** The newest object at the point. */
export const hitObjectBody = (point: Point, cam: Camera, objects: readonly TakeoffObject[]): TakeoffObject | undefined =>
  objects.findLast(({ kind, points }) => {
    const isNear = (other: Point, pixels: number) => dist(point, other) <= worldDistance(pixels, cam);
    if (kind === 'count') return points.some(item => isNear(item, COUNT_TOL_PX));
    if (kind === 'rect' && points.length === 2) return inBox(point, boxOf(points[0]!, points[1]!));
    const { closed, hitInside } = traitsOf(kind);
    if (hitInside && pointInPolygon(point, points)) return true;
    return segments(points, closed).some(([a, b]) => isNear(closestPointOnSegment(point, a, b), SEGMENT_TOL_PX));
  });
