/** Rate statistics from the company's saved estimates. */
import type { ComparableBid, estimating, ProductivityStats, RateHistory } from '../../contract/estimating.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { rateHistoryKey } from '../../rules/estimating/benchmarks.ts';
import { bareCost, netQuantity } from '../../rules/estimating/lines.ts';
import { roundCents } from '../../rules/values/money.ts';
import { groupBy, normalized, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { rows } from '../core/database.ts';

const CACHE_LIFETIME = 60_000;

/** By scope filter. All entries expire together, a minute after the first. */
const cache = new Map<string, ProductivityStats>();
let cachedAt = 0;

export const forgetProductivityStats = () => cache.clear();

interface RateSample {
  scope: string;
  name: string;
  unit: string;
  project: Id | null;
  labour: number;
  material: number;
}

/** Of the rates above 0: a line without labour says nothing about the labour rate. */
function spreadOf(allRates: number[]) {
  const rates = allRates.filter(rate => rate > 0);
  const mean = rates.length > 0 ? sumOf(rates, rate => rate) / rates.length : 0;
  const deviation = rates.length > 1 ? Math.sqrt(sumOf(rates, rate => (rate - mean) ** 2) / (rates.length - 1)) : 0;
  return {
    mean: roundCents(mean),
    deviation: roundCents(deviation),
    variation: mean > 0 ? Math.round((deviation / mean) * 1000) / 1000 : 0,
  };
}

function historyOf(samples: RateSample[]): RateHistory {
  const [{ scope, name, unit }] = samples;
  const labour = spreadOf(samples.map(sample => sample.labour));
  const material = spreadOf(samples.map(sample => sample.material));
  const projectCount = new Set(samples.map(sample => sample.project).filter(Boolean)).size;
  return {
    scope,
    name: name.trim(),
    unit: normalized(unit),
    sampleCount: samples.length,
    projectCount,
    meanLabourRate: labour.mean,
    meanMaterialRate: material.mean,
    stddevLabourRate: labour.deviation,
    stddevMaterialRate: material.deviation,
    cvLabour: labour.variation,
    cvMaterial: material.variation,
    confidence: projectCount >= 8 ? 'high' : projectCount >= 3 ? 'medium' : 'low',
  };
}

function readProductivityStats(scope: string): ProductivityStats {
  const samples = rows<RateSample>(
    `select coalesce(t.name, '') as scope, c.name, c.unit, e.project_id as project,
       cast(coalesce(c.labour_rate, 0) as real) as labour, cast(coalesce(c.material_rate, 0) as real) as material
     from estimate_components c
       left join estimate_assemblies a on a.id = c.assembly_id
       left join estimate_trades t on t.id = a.trade_id
       left join estimates e on e.id = c.estimate_id
     where trim(c.name) <> '' and trim(c.unit) <> '' and (labour > 0 or material > 0) and (@scope = '' or t.name = @scope)
       and coalesce(c.included, 1) = 1 and (coalesce(c.is_optional, 0) = 0 or c.is_optional_included = 1)`,
    { scope },
  );
  const groups = groupBy(samples, sample => rateHistoryKey(sample.scope, sample.name, sample.unit));
  return Object.fromEntries([...groups].filter(([, group]) => group.length >= 2).map(([key, group]) => [key, historyOf(group)]));
}

type Candidate = Row<'estimate_assemblies'> & Omit<ComparableBid, 'total' | 'qty' | 'rate'>;

function comparableBids(tradeName: string, unit: string, excluded: Id | null, limit: number): ComparableBid[] {
  const candidates = rows<Candidate>(
    `select a.*, e.id as estId, coalesce(nullif(p.name, ''), nullif(e.name, ''), '(unnamed)') as projectName, e.name as estimateName,
       e.estimate_number as estNumber, e.status, coalesce(nullif(e.estimate_date, ''), e.updated_at) as date
     from estimate_trades t
       join estimate_assemblies a on a.trade_id = t.id
       join estimates e on e.id = t.estimate_id
       left join projects p on p.id = e.project_id
     where instr(lower(t.name), lower(@tradeName)) > 0 and lower(coalesce(a.primary_unit, 'sqft')) = @unit and a.primary_qty > 0
       and e.id is not @excluded and coalesce(e.status, '') not in ('Draft', 'draft', '')
     order by datetime(date) desc, e.id desc, a.id limit @most`,
    { tradeName, unit, excluded, most: limit * 3 },
  );
  const samples: ComparableBid[] = [];
  for (const assembly of candidates) {
    const total = bareCost(rows('select * from estimate_components where assembly_id = ?', assembly.id), assembly);
    const qty = netQuantity(assembly);
    if (!(total > 0 && qty > 0)) continue;
    const { estId, projectName, estimateName, estNumber, status, date } = assembly;
    samples.push({ estId, projectName, estimateName, estNumber, status, date, total, qty, rate: total / qty });
    if (samples.length >= limit) break;
  }
  return samples;
}

export const estimateBenchmarks: Handlers<typeof estimating, 'getProductivityStats' | 'getComparableBids'> = {
  getProductivityStats(options) {
    const scope = options?.scope?.trim() ?? '';
    if (cache.size === 0 || Date.now() - cachedAt >= CACHE_LIFETIME) {
      cache.clear();
      cachedAt = Date.now();
    }
    if (!cache.has(scope)) cache.set(scope, readProductivityStats(scope));
    return cache.get(scope)!;
  },

  getComparableBids({ tradeName, unit: askedUnit, excludeEstimateId, limit }) {
    if (!tradeName?.trim()) return { count: 0, samples: [] };
    const unit = normalized(askedUnit ?? 'sqft');
    const samples = comparableBids(tradeName.trim(), unit, excludeEstimateId ?? null, limit ?? 20);
    const count = samples.length;
    if (count === 0) return { count, samples, unit };
    const rates = samples.map(sample => sample.rate).sort((a, b) => a - b);
    const quantile = (fraction: number) => rates[Math.floor(fraction * (count - 1))];
    return {
      count,
      mean: sumOf(rates, rate => rate) / count,
      median: quantile(0.5),
      p25: quantile(0.25),
      p75: quantile(0.75),
      min: quantile(0),
      max: quantile(1),
      unit,
      samples,
    };
  },
};
