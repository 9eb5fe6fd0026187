import { BarChart, LineChart, PieChart, RadarChart } from 'echarts/charts';
import { GridComponent, LegendComponent, MarkPointComponent, RadarComponent, TooltipComponent } from 'echarts/components';
import { type EChartsCoreOption, type EChartsType, init, use } from 'echarts/core';
import { SVGRenderer } from 'echarts/renderers';
import { useEffect, useRef } from 'react';
import { isNothing } from '../../../rules/values/values.ts';
import type { Tone } from '../data/choices.ts';
import type { ChartProps } from './chart.tsx';

use([
  BarChart,
  LineChart,
  PieChart,
  RadarChart,
  GridComponent,
  LegendComponent,
  MarkPointComponent,
  RadarComponent,
  TooltipComponent,
  SVGRenderer,
]);

const COLOURS: Record<Tone, string> = {
  blue: '#2563eb',
  green: '#16a34a',
  orange: '#ea580c',
  purple: '#9333ea',
  cyan: '#0891b2',
  yellow: '#d97706',
  red: '#dc2626',
  indigo: '#4f46e5',
  gray: '#94a3b8',
};
const PALETTE = Object.values(COLOURS);

function optionOf<Row>({ kind, rows, series, axis = {}, tooltip = {}, marker }: ChartProps<Row>): EChartsCoreOption {
  const nameKey = axis.by ?? ('name' as keyof Row);
  const names = rows.map(row => String(row[nameKey] ?? ''));
  const as = axis.as ?? String;
  const number = (value: unknown) => Number(value) || 0;
  const colourOf = (at: number, tone?: Tone) => (tone ? COLOURS[tone] : PALETTE[at % PALETTE.length]);
  const common = {
    animationDuration: 300,
    textStyle: { fontFamily: getComputedStyle(document.body).fontFamily, fontSize: 11 },
    tooltip: {
      trigger: kind === 'pie' || kind === 'ring' || kind === 'radar' ? 'item' : 'axis',
      valueFormatter: (value: unknown) => (isNothing(value) ? '—' : (tooltip.as ?? as)(number(value))),
    },
    legend: {
      show: series.length > 1 || kind === 'pie' || kind === 'ring',
      bottom: 0,
      icon: 'roundRect',
      itemWidth: 10,
      itemHeight: 10,
      // On paper the chart is a picture, which may fall back to a wider font.
      itemGap: 24,
      type: 'scroll',
    },
  };
  if (kind === 'pie' || kind === 'ring') {
    const data = rows.map((row, at) => ({
      name: names[at],
      value: number(row[series[0]!.key]),
      itemStyle: { color: colourOf(at, (row as { tone?: Tone }).tone) },
    }));
    const radius = kind === 'ring' ? ['48%', '72%'] : '72%';
    return { ...common, series: [{ type: 'pie', radius, center: ['50%', '44%'], data, label: { show: false } }] };
  }
  if (kind === 'radar') {
    const most = Math.max(...rows.flatMap(row => series.map(({ key }) => number(row[key]))));
    const data = series.map(({ key, label, tone }, at) => ({
      name: label,
      value: rows.map(row => number(row[key])),
      itemStyle: { color: colourOf(at, tone) },
      areaStyle: { opacity: 0.15 },
    }));
    return { ...common, radar: { indicator: names.map(name => ({ name, max: most })), radius: '62%' }, series: [{ type: 'radar', data }] };
  }
  const categories = {
    type: 'category',
    data: names,
    axisTick: { show: false },
    axisLabel: { hideOverlap: true, showMinLabel: true, showMaxLabel: true, alignMaxLabel: rows.length > 12 ? 'right' : undefined },
    axisPointer: { label: { formatter: ({ value }: { value: string }) => tooltip.heading?.(value) ?? value } },
  };
  const markPoint = marker && {
    symbol: 'circle',
    symbolSize: 9,
    label: { position: 'top', formatter: marker.label },
    data: [{ coord: [marker.name, marker.value], itemStyle: { color: COLOURS.blue } }],
  };
  const values = { type: 'value', axisLabel: { formatter: as }, splitLine: { lineStyle: { color: '#e2e8f0', type: 'dashed' } } };
  const lies = kind === 'horizontal';
  return {
    ...common,
    grid: { left: 4, right: 12, top: 12, bottom: series.length > 1 ? 28 : 4, containLabel: true },
    xAxis: lies ? values : categories,
    yAxis: lies ? { ...categories, inverse: true } : values,
    series: series.map(({ key, label, tone, line, dashed, smooth, dots }, at) => ({
      type: line || kind === 'line' || kind === 'area' ? 'line' : 'bar',
      name: label,
      data: rows.map(row => (smooth && isNothing(row[key]) ? null : number(row[key]))),
      connectNulls: true,
      smooth: smooth && 0.25,
      lineStyle: { type: dashed ? 'dashed' : 'solid', width: 2 },
      markPoint: at === 0 ? markPoint : undefined,
      stack: kind === 'stacked' && !line ? 'all' : undefined,
      areaStyle: kind === 'area' ? { opacity: 0.15 } : undefined,
      barMaxWidth: 32,
      showSymbol: dots ?? rows.length < 30,
      itemStyle: { color: colourOf(at, tone), borderRadius: kind === 'bar' ? [3, 3, 0, 0] : 0 },
    })),
  };
}

export default function Drawing<Row>(props: ChartProps<Row>) {
  const place = useRef<HTMLDivElement>(null);
  const chart = useRef<EChartsType>(undefined);
  useEffect(() => {
    const drawn = init(place.current, undefined, { renderer: 'svg' });
    chart.current = drawn;
    const sized = new ResizeObserver(() => drawn.resize());
    sized.observe(place.current!);
    return () => {
      sized.disconnect();
      drawn.dispose();
    };
  }, []);
  useEffect(() => chart.current?.setOption(optionOf(props), true));
  return <div ref={place} role="img" aria-label={props.title} className="drawing" />;
}
