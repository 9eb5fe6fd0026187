import { readComponent, readPriceLists } from './notation.ts';

/** The standard partition, framing first, for templates that users saved before partitions had tracks and counted themselves. */
export const userDrywallPartition = () => readPriceLists(partition)[0]!.lines.map(readComponent);

const partition = `
Partition
  Metal Stud (92mm @ 16″ oc)      lf      1.80    1.20  waste 5, stud_lf at 16 in, group "Framing"
  Top Track (92mm, 10′ stick)     pc      1.50    2.40  waste 5, length_div ÷10, group "Framing"
  Bottom Track (92mm, 10′ stick)  pc      1.50    2.40  waste 5, length_div ÷10, group "Framing"
  Insulation (R-12 Batt)          sqft    0.40    0.85  waste 10, area ×1, group "Cavity"
  Vapour Barrier (6 mil poly)     sqft    0.20    0.15  waste 8, area ×1, group "Cavity"
  Drywall 5/8″ Type X (side A)    sqft    0.90    0.85  waste 7, area ×1, group "Board"
  Drywall 5/8″ Type X (side B)    sqft    0.90    0.85  waste 7, area ×1, group "Board"
  Taping & Mudding (Level 4)      sqft    0.85    0.20  waste 12, area ×2, group "Finishing"
  Corner Bead                     lf      0.60    0.45  waste 8, group "Finishing"
  Primer (both sides)             sqft    0.30    0.20  waste 5, area ×2, group "Finishing"
  Acoustic Sealant (top + bot)    lf      0.30    0.20  waste 8, length ×2, group "Perimeter"
`;
