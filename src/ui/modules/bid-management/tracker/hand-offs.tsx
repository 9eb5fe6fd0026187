import { create } from 'zustand';
import type { Bid } from '../../../../contract/bids.ts';
import { bidValue } from '../../../../rules/bids/bids.ts';
import { clientOf } from '../../../../rules/projects/projects.ts';
import { defaultRegion, regionPreset } from '../../../../rules/projects/regions.ts';
import { num } from '../../../../rules/values/values.ts';
import { api } from '../../../api.ts';
import { act, appContext, Banner, Details, Modal, type Project, showDialog, toast } from '../../../kit/index.ts';
import { openCcdcContract } from '../../../shared/proposals/ccdc-prefill.ts';
import { companyOf } from '../../../shared/proposals/company.ts';
import { exportProposalPdf, recordProposal } from '../../../shared/proposals/delivery.ts';
import { generateProposal } from '../../../shared/proposals/generate.ts';
import { formatCadCents } from '../../../shared/proposals/parts.ts';
import { createProject, openModule, selectProject } from '../../../shell/index.ts';
import { bidMoney } from '../choices.ts';

export const markAsWon = (bid: Bid) =>
  act(() => api.wiring.bidToProject(bid.id), {
    done: ({ project_id, contract_value }) => `Project #${project_id} created with contract value ${bidMoney(contract_value)}`,
    failed: 'Promotion failed',
  });

export async function startOwnerContract(bid: Bid): Promise<void> {
  const read = await act(() => api.getProject(bid.project_id!), { failed: () => '' });
  const project = read.ok ? read.value : undefined;
  if (!project) return toast.error('Linked project not found');
  if (!(await selectProject(project))) return;
  openCcdcContract({
    ccdc_type: 'CCDC 2',
    owner_name: bid.client || clientOf(project),
    contract_price: bidValue(bid) || num(project.contract_value),
    source: `Bid #${bid.id}${bid.tender_type ? ` — ${bid.tender_type}` : ''}`,
  });
}

/** The bid as it is stored now: a cell of the list may just have been saved, or a colleague may have linked a project. */
async function readBid(id: Bid['id']): Promise<Bid | undefined> {
  const bids = await act(() => api.getBidTracker(), { failed: 'Failed to load bids' });
  if (!bids.ok) return undefined;
  return bids.value.find(bid => bid.id === id) ?? void toast.error(`bid ${id} not found`);
}

/** A proposal with the bid's estimated value as its one price. It is recorded also when no PDF was saved. */
export async function proposeBid({ id }: Bid): Promise<void> {
  const bid = await readBid(id);
  if (!bid) return;
  const { settings } = appContext();
  const company = companyOf(settings);
  const price = num(bid.estimated_value);
  const proposal_no = `BID-${String(bid.id).padStart(4, '0')}-${new Date().getFullYear()}`;
  const { html, summary } = generateProposal({
    project: { name: bid.project_name, client_name: bid.client, address: bid.location },
    estimate: { subtotal: price, total: price, assumptions: bid.notes },
    company: { ...company, name: company.name || '[Your Company Name — set in Settings]' },
    options: { bidNumber: proposal_no, addendaCount: num(bid.addenda_count) },
    defaultProvince: defaultRegion(settings),
  });
  const printed = await act(() => exportProposalPdf(html, bid.project_name || 'bid'), {
    busy: 'Building proposal…',
    failed: 'Proposal export failed',
  });
  const recorded = await recordProposal({
    project_id: bid.project_id,
    bid_id: bid.id,
    proposal_no,
    name: `Bid: ${bid.project_name}`,
    client_name: bid.client ?? '',
    subtotal: summary.total,
    total_amount: summary.total,
    html,
  });
  if (printed.ok)
    toast.success(`Proposal created — ${formatCadCents(summary.total)} (HST/GST extra).${recorded ? ' Saved to Proposals tab.' : ''}`);
}

async function createPlanningProject(bid: Bid): Promise<Project | undefined> {
  const code = await act(() => api.getNextProjectCode(), { failed: 'Project creation failed' });
  if (!code.ok) return undefined;
  const { settings } = appContext();
  const province = defaultRegion(settings);
  const created = await createProject({
    province,
    ...regionPreset(province, settings['market']),
    project_code: code.value.code,
    name: bid.project_name,
    client: bid.client || null,
    client_name: bid.client || null,
    address: bid.location || null,
    trade_type: bid.project_type || '',
    contract_value: num(bid.estimated_value),
    status: 'planning',
    health: 'on-track',
    progress: 0,
    notes: `Created from bid #${bid.id} (status: ${bid.status})`,
  });
  if (!created.ok) return void toast.error('Could not create the project for this bid. Try again from Project Setup.');
  await act(() => api.saveBidTracker({ id: bid.id, project_id: created.value.id }), {
    failed: error =>
      `Project created but couldn't be linked to the bid (${error || 'unknown'}). Open the bid and link it manually before re-clicking Start Estimate.`,
  });
  return created.value;
}

/** The bid's project, made when it has none. A read that fails stops here: going on could give the bid a second project. */
async function projectFor(bidId: Bid['id']): Promise<Project | undefined> {
  const bid = await readBid(bidId);
  if (!bid) return undefined;
  if (!bid.project_id) return createPlanningProject(bid);
  const linked = await act(() => api.getProject(bid.project_id!));
  return linked.ok ? (linked.value ?? createPlanningProject(bid)) : undefined;
}

const useHandOffRunning = create(() => false);

function StartEstimatingDialog({ bid, close }: { bid: Partial<Bid>; close: (confirmed?: true) => void }) {
  const running = useHandOffRunning();
  return (
    <Modal
      title="Start Estimating"
      onClose={() => close()}
      onConfirm={() => close(true)}
      confirmLabel="Open Estimating"
      confirmDisabled={running}
      busyLabel="Opening…"
    >
      <div className="bid-management stack particulars">
        <Details of={{ Bid: <strong>{bid.project_name}</strong> }} />
        <Details
          of={{
            'Client / GC': bid.client || '—',
            Location: bid.location || '—',
            'Bid Value': bidMoney(bid.estimated_value),
            Status: bid.status,
          }}
        />
        <Banner>
          {bid.project_id
            ? '✓ Project already linked to this bid — opens the existing project.'
            : 'A planning project will be auto-created and linked to this bid.'}
        </Banner>
      </div>
    </Modal>
  );
}

export async function startEstimatingFromBid(bid: Partial<Bid> & Pick<Bid, 'id'>): Promise<void> {
  const confirmed = await showDialog<true>(close => <StartEstimatingDialog bid={bid} close={close} />);
  if (!confirmed || useHandOffRunning.getState()) return;
  useHandOffRunning.setState(true);
  try {
    const project = await projectFor(bid.id);
    if (project && (await selectProject(project))) openModule('estimating', { action: 'new-estimate', from: 'bid', bidId: bid.id });
  } finally {
    useHandOffRunning.setState(false);
  }
}
