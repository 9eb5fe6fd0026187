import type { PointPair } from '../../../../../contract/tile.ts';

/** In world coordinates (PDF points from the page's top left corner, y downward) unless a name says "screen". */
export interface Point {
  x: number;
  y: number;
}

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const tupleToPt = ([x, y]: PointPair): Point => ({ x, y });
export const ptToTuple = ({ x, y }: Point): PointPair => [x, y];

export const dist = (a: Point, b: Point): number => Math.hypot(b.x - a.x, b.y - a.y);
export const nearestIndex = (point: Point, points: readonly Point[]): number =>
  points.reduce((nearest, other, index) => (dist(point, other) < dist(point, points[nearest]!) ? index : nearest), 0);
export const midpoint = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

export const translate = (points: readonly Point[], dx: number, dy: number): Point[] =>
  points.map(({ x, y }) => ({ x: x + dx, y: y + dy }));

export const samePoints = (a: readonly Point[], b: readonly Point[]): boolean =>
  a.length === b.length && a.every(({ x, y }, index) => x === b[index]!.x && y === b[index]!.y);

/** Pairs of consecutive points; `closed` adds the edge from the last point of a polygon back to the first. */
export function segments(points: readonly Point[], closed = false): [Point, Point][] {
  const edges = points.slice(1).map((point, index): [Point, Point] => [points[index]!, point]);
  if (closed && points.length >= 3) edges.push([points.at(-1)!, points[0]!]);
  return edges;
}

export const polylineLength = (points: readonly Point[]): number => segments(points).reduce((sum, [a, b]) => sum + dist(a, b), 0);

/** The shoelace formula: both windings give the same positive area. */
export function polygonArea(points: readonly Point[]): number {
  if (points.length < 3) return 0;
  return Math.abs(segments(points, true).reduce((sum, [a, b]) => sum + a.x * b.y - b.x * a.y, 0)) / 2;
}

/** The mean of the vertices, not the centre of the area. */
export function centroid(points: readonly Point[]): Point {
  const mean = (axis: keyof Point) => points.reduce((sum, point) => sum + point[axis], 0) / (points.length || 1);
  return { x: mean('x'), y: mean('y') };
}

export function closestPointOnSegment(point: Point, a: Point, b: Point): Point {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const squared = dx * dx + dy * dy;
  const t = squared === 0 ? 0 : Math.min(1, Math.max(0, ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared));
  return { x: a.x + t * dx, y: a.y + t * dy };
}

/** By the even-odd rule. */
export function pointInPolygon({ x, y }: Point, points: readonly Point[]): boolean {
  if (points.length < 3) return false;
  const crossed = segments(points, true).filter(([a, b]) => a.y > y !== b.y > y && x < a.x + ((b.x - a.x) * (y - a.y)) / (b.y - a.y));
  return crossed.length % 2 === 1;
}

/** The angle at `vertex` in degrees, from 0 to 180; undefined when an arm has no length. */
export function angleAt(a: Point, vertex: Point, c: Point): number | undefined {
  const [first, second] = [dist(vertex, a), dist(vertex, c)];
  if (first <= 1e-6 || second <= 1e-6) return undefined;
  const cosine = ((a.x - vertex.x) * (c.x - vertex.x) + (a.y - vertex.y) * (c.y - vertex.y)) / (first * second);
  return (Math.acos(Math.min(1, Math.max(-1, cosine))) * 180) / Math.PI;
}

export const boxOf = (a: Point, b: Point): Box => ({
  left: Math.min(a.x, b.x),
  top: Math.min(a.y, b.y),
  right: Math.max(a.x, b.x),
  bottom: Math.max(a.y, b.y),
});

export const inBox = ({ x, y }: Point, box: Box): boolean => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;

/** Clockwise from the top left. */
export const corners = ({ left, top, right, bottom }: Box): Point[] => [
  { x: left, y: top },
  { x: right, y: top },
  { x: right, y: bottom },
  { x: left, y: bottom },
];
