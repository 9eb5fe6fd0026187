import { interiorsAndSystems } from './extra-templates/interiors-and-systems.ts';
import { siteAndRenovation } from './extra-templates/site-and-renovation.ts';
import { structureAndEnvelope } from './extra-templates/structure-and-envelope.ts';
import { readTemplates, type TradeTemplate } from './notation.ts';
import { buildingServices } from './templates/building-services.ts';
import { concrete } from './templates/concrete.ts';
import { envelope } from './templates/envelope.ts';
import { interiorFinishes } from './templates/interior-finishes.ts';
import { siteAndGeneral } from './templates/site-and-general.ts';

/** The templates of the trades that most estimates need. */
export const tradeTemplates = (): TradeTemplate[] =>
  [concrete, envelope, interiorFinishes, buildingServices, siteAndGeneral].flatMap(readTemplates);

const NOTE = ' Indicative rates — replace with your own pricing.';

/** Further trades, which remind the estimator to put in prices of the company's own. */
export const tradeTemplatesExtra = (): TradeTemplate[] =>
  [structureAndEnvelope, interiorsAndSystems, siteAndRenovation]
    .flatMap(readTemplates)
    .map(template => ({ ...template, description: template.description + NOTE }));
