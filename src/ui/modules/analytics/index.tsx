import { ChartNoAxesCombined, FileChartColumn, FileText } from 'lucide-react';
import { useEffect, useState } from 'react';
import { clockTime, mediumDate } from '../../../rules/values/dates.ts';
import { ActionButton, act, Badge, Heading, preloadCharts, Tabs, toast, useAppContext } from '../../kit/index.ts';
import { SmartInsightsTab } from './insights/tab.tsx';
import { PortfolioOverviewTab } from './portfolio/tab.tsx';
import { ProjectAnalyticsTab } from './project/tab.tsx';
import './analytics.css';

const failed = (error: string) => `Report failed: ${error || 'unknown'}`;

// The code of the two documents is loaded when one is first asked for.

const saveExecutiveReport = () => act(async () => (await import('./executive/save.ts')).saveExecutiveSummaryPdf(), { failed });

function saveDeepDive(project: number | undefined) {
  if (!project) return toast.error('Select a project first — this button generates the full project deep-dive PDF.');
  return act(async () => (await import('./deep-dive/export.ts')).exportProjectReportPDF(project), {
    busy: 'Building comprehensive project report…',
    done: path => (path ? 'Report saved & opened' : ''),
    failed,
  });
}

export default function AnalyticsReports() {
  const project = useAppContext(context => context.project);
  const tabs = [
    { title: 'Portfolio Overview', line: 'All projects', Body: PortfolioOverviewTab },
    { title: 'Project Analytics', line: project?.name ?? 'Select a project', Body: ProjectAnalyticsTab },
    { title: '✦ Smart Insights', line: 'Risk & variance analysis', Body: SmartInsightsTab },
  ];
  const [title, setTitle] = useState(tabs[0]!.title);
  const { Body } = tabs.find(tab => tab.title === title)!;
  useEffect(preloadCharts, []);
  const now = new Date();
  const badge = (
    <>
      <ChartNoAxesCombined className="text-indigo" aria-hidden="true" />{' '}
      <Badge>
        As of {mediumDate(now)} {clockTime(now)}
      </Badge>
    </>
  );
  return (
    <div className="screen analytics" data-print-area data-company-wide={Body !== ProjectAnalyticsTab || undefined}>
      <Heading title="Analytics & Reports" badge={badge}>
        <ActionButton label="Executive Report" icon={<FileText />} run={saveExecutiveReport} />
        <ActionButton
          label="Project Deep-Dive PDF"
          hint="Generate the full project deep-dive: estimate, budget, EVM, COs, schedule, AR/AP, risks, safety, subs."
          icon={<FileChartColumn />}
          tone="main"
          run={() => saveDeepDive(project?.id)}
        />
      </Heading>
      <Tabs
        of={tabs.map(tab => ({ title: tab.title, badge: <small className="cut">{tab.line}</small> }))}
        value={title}
        onChange={setTitle}
      />
      <div className="report">
        <Body />
      </div>
    </div>
  );
}
