import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { database, rowById, rows, run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { setSetting } from '../../src/service/settings/store.ts';
import { data } from '../support/answer.ts';
import { freshBooks, refused } from '../support/books.ts';

const books = freshBooks();
const newBid = (fields = {}) =>
  insertRow('bid_tracker', {
    project_name: 'Fire Hall',
    client: 'City of Barrie',
    project_type: 'Roofing',
    estimated_value: 250_000,
    ...fields,
  }).id;

describe('a bid', () => {
  const fireHall = {
    ...{ name: 'Fire Hall', client: 'City of Barrie', client_name: 'City of Barrie' },
    ...{ trade_type: 'Roofing', contract_value: 250_000 },
  };

  it('that is won gets one project, however often it is saved', async () => {
    const id = newBid();
    expect(await data(books.api.saveBidTracker({ id, status: 'WON' }))).toEqual({ id, project_id: null });
    const { project_id, autoCreatedProject } = await data(books.api.saveBidTracker({ id, status: 'Won' }));
    expect(autoCreatedProject).toBe(true);
    expect(await data(books.api.saveBidTracker({ id, status: 'Won', project_id: null }))).toEqual({ id, project_id });
    expect(rowById('projects', project_id)).toMatchObject({ ...fireHall, status: 'planning', province: 'ON' });
    expect(await books.api.saveBidTracker({ id: 99, status: 'Won' })).toEqual(refused('bid 99 not found'));
  });

  it("is promoted once, under the company's own province", async () => {
    setSetting('default_province', 'MB');
    const id = newBid();
    const { project_id } = await data(books.api.wiring.bidToProject(id));
    expect(rowById('projects', project_id)).toMatchObject({
      ...fireHall,
      project_code: expect.stringMatching(/^PROJ-/),
      province: 'MB',
      tax_rate: 0.12,
      holdback_pct: 7.5,
    });
    expect(await books.api.wiring.bidToProject(id)).toEqual(refused(`bid already linked to project ${project_id}`));
  });

  it('is deleted with its rows and its own files, and on request with its project', async () => {
    const [id, other] = [newBid({ project_id: books.project }), newBid({ project_id: books.project })];
    const source = join(books.userData, 'tender.pdf');
    writeFileSync(source, 'tender');
    const own = await data(books.api.addBidAttachment({ bidId: id, sourcePath: source }));
    insertRow('bid_attachments', { bid_tracker_id: id, filename: 'tender.pdf', file_path: source });
    await data(books.api.saveBiddingDocument({ bid_tracker_id: id, title: 'Instructions' }));
    expect(await data(books.api.deleteBidTracker({ id, deleteLinkedProject: true }))).toMatchObject({ deleted: 1, projectDeleted: true });
    expect([existsSync(own.file_path), existsSync(source), await data(books.api.getBiddingDocuments())]).toEqual([false, true, []]);
    expect([rowById('bid_tracker', other)!.project_id, value('select action from audit_log')]).toEqual([null, 'project.deleted']);
    expect(await data(books.api.deleteBidTracker(id))).toEqual({ id, deleted: 0, missing: true });
  });

  it('stays deleted, and says so, when its project cannot be', async () => {
    database().exec(`create trigger kept before delete on projects begin select raise(abort, 'in use'); end`);
    const id = newBid({ project_id: books.project });
    expect(await data(books.api.deleteBidTracker({ id, deleteLinkedProject: true }))).toMatchObject({
      deleted: 1,
      projectDeleted: false,
      projectDeleteError: 'in use',
    });
  });
});

describe('quotes', () => {
  it("are compared for each bid, beside the company's older comparison", async () => {
    const bid_tracker_id = newBid();
    for (const name of ['First', 'Second']) await data(books.api.saveBidComparison({ bid_tracker_id, bidders: [name] }));
    expect(await data(books.api.getBidComparison())).toBeNull();
    await data(books.api.saveBidComparison({ bidders: ['Shared'] }));
    const read = [bid_tracker_id, null, newBid()].map(async bid => (await data(books.api.getBidComparison(bid)))?.bidders);
    expect(await Promise.all(read)).toEqual([['Second'], ['Shared'], undefined]);
  });

  it('come from bidders invited once, and join what was typed without replacing it', async () => {
    const bid_tracker_id = newBid();
    const bidPackage = insertRow('bid_packages', { bid_tracker_id, scope: 'Steel' }).id;
    const [acme, birch] = ['Acme', 'Birch'].map(company_name => insertRow('bidder_registry', { company_name }).id);
    expect(await data(books.api.wiring.invitePackageBidders(bidPackage, [acme, birch, acme, 99]))).toMatchObject({
      invited: 2,
      skipped: 2,
    });
    expect(rowById('bid_packages', bidPackage)!.status).toBe('Out for Quote');
    const invites = rows<{ id: number }>('select * from sub_portal_invites order by id');
    expect(invites[0]).toMatchObject({ sub_company: 'Acme', scope: 'Steel', access_token: expect.stringMatching(/^[0-9a-f]{32}$/) });

    const sync = () => data(books.api.wiring.syncBidFromSubmissions(bid_tracker_id));
    expect(await sync()).toMatchObject({ bidders_count: 0, lowest_vendor: null });
    expect(await data(books.api.getBidLeveling(bid_tracker_id))).toBeNull();

    await data(books.api.saveBidComparison({ bid_tracker_id, bidders: ['Typed', 'Acme'], amounts: { Metals__Acme: '480' } }));
    await data(books.api.saveBidLeveling({ bid_tracker_id, bidders: [{ id: 7, name: 'Acme', rawText: 'Pasted' }] }));
    for (const [invite, amount, day] of [
      [0, 400, 1],
      [1, 500, 2],
      [0, 500, 3],
    ]) {
      insertRow('sub_submissions', {
        sub_portal_invite_id: invites[invite].id,
        amount,
        description: 'Quoted',
        submitted_at: `2026-05-0${day}`,
      });
    }
    expect(await sync()).toMatchObject({ submissions_count: 3, bidders_count: 2, lowest_vendor: 'Acme', lowest_amount: 500 });
    expect(await data(books.api.getBidComparison(bid_tracker_id))).toMatchObject({
      bidders: ['Typed', 'Acme', 'Birch'],
      amounts: { Metals__Acme: '480', Acme: 500, Birch: 500 },
    });
    expect(await data(books.api.getBidLeveling(bid_tracker_id))).toEqual({
      bidders: [
        { id: 7, name: 'Acme', rawText: 'Pasted', total: 500 },
        { id: 8, name: 'Birch', rawText: 'Quoted', items: [], total: 500 },
      ],
      leveled: null,
    });
  });
});

it("a proposal saved again under its number stays one row, listed with its project's present client unless it is for another", async () => {
  run(`update projects set client = 'Old Owner'`);
  const proposal = { project_id: books.project, estimate_id: 1, proposal_no: 'P-1', name: 'Tower', client_name: 'Old Owner', html: '<p>' };
  const { id } = await data(books.api.saveProposal(proposal));
  expect(await data(books.api.saveProposal({ ...proposal, total_amount: 5 }))).toEqual({ id });
  await data(books.api.saveProposal({ ...proposal, project_id: null, estimate_id: null }));
  await data(books.api.saveProposal({ ...proposal, estimate_id: 2, client_name: 'Builder' }));
  run(`update projects set client = 'New Owner'`);
  const listed = await data(books.api.getProposals());
  expect(listed).toMatchObject([
    { client_name: 'Builder' },
    { client_name: 'Old Owner' },
    { id, client_name: 'New Owner', total_amount: 5, project_name: 'Tower' },
  ]);
  expect(listed[0]).not.toHaveProperty('html');
  expect(await data(books.api.getProposals(books.project))).toHaveLength(2);
});
