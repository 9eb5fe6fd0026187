import { type PricedLine, readPriceLists } from './notation.ts';
import { envelopeAndFinishes } from './rate-library/envelope-and-finishes.ts';
import { servicesAndSiteCosts } from './rate-library/services-and-site-costs.ts';
import { siteAndStructure } from './rate-library/site-and-structure.ts';

interface LibraryRate extends Omit<PricedLine, 'remarks'> {
  category: string;
  scope: string;
  /** Search keywords, separated by commas. */
  tags: string;
}

/** The rates with which a company's library starts. A heading names the category and the scope of the lines under it. */
export const libraryRates = (): LibraryRate[] =>
  [siteAndStructure, envelopeAndFinishes, servicesAndSiteCosts]
    .flatMap(readPriceLists)
    .flatMap(({ heading: [category = '', scope = ''], lines }) =>
      lines.map(({ remarks: tags, ...line }) => ({ ...line, category, scope, tags })),
    );
