import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SMTPServer } from 'smtp-server';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { EmailMessage } from '../../src/contract/mail.ts';
import { protectedStorage } from '../../src/platform/protection.ts';
import { rows, run } from '../../src/service/core/database.ts';
import { desktop, setDesktop } from '../../src/service/core/desktop.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { clearReportSchedule, msUntilNext, startReportSchedule } from '../../src/service/mail/scheduled-report.ts';
import { accountToTest } from '../../src/service/mail/smtp-check.ts';
import { setting } from '../../src/service/settings/store.ts';
import { data } from '../support/answer.ts';
import { testCertificate } from '../support/certificate.ts';
import { startService, type TestService } from '../support/service.ts';
import { type SmtpTestServer, startSmtpServer } from '../support/smtp.ts';

let service: TestService;
let smtp: SmtpTestServer;
beforeEach(async () => {
  [service, smtp] = await Promise.all([startService(), startSmtpServer()]);
  await data(service.api.saveSettings(smtp.settings));
});
afterEach(async () => {
  clearReportSchedule();
  vi.useRealTimers();
  service.close();
  await smtp.close();
});

const send = (message: object = {}) => service.api.sendEmail({ to: 'a@x.example', ...message } as EmailMessage);
const refusal = (text: string) => ({ success: false, error: expect.stringContaining(text) });

/** Each computer of a shared company encrypts with a key of its own. */
function sitAt(computer: string): void {
  const folder = join(service.userData, computer);
  mkdirSync(folder, { recursive: true });
  setDesktop({ ...desktop(), protect: protectedStorage(folder, false) });
}

describe('sending', () => {
  it('delivers the allowed fields with the first ten attachments, and logs the message', async () => {
    const filePath = join(service.userData, 'a.pdf');
    writeFileSync(filePath, '%PDF');
    const { messageId } = await data(
      send({
        to: ['Zoë <a@x.example>', 'b@x.example'],
        cc: 'c@x.example, d@x.example',
        bcc: 'spy@x.example',
        subject: 'Façade',
        body: 'Hello',
        html: { path: '/etc/passwd' },
        attachments: [
          { path: filePath, filename: 'RFI.pdf' },
          { content: 'aGk=', encoding: 'base64', filename: 'hi.txt' },
          ...Array(10).fill({ content: 'é' }),
        ],
      }),
    );
    const [mail] = smtp.received;
    expect(mail).toMatchObject({ messageId, subject: 'Façade', text: 'Hello', html: false });
    expect(mail?.recipients).toEqual(['a', 'b', 'c', 'd'].map(name => `${name}@x.example`));
    expect(mail?.attachments.map(({ content }) => String(content))).toEqual(['%PDF', 'hi', ...Array(8).fill('é')]);
    expect(rows('select * from email_log')).toMatchObject([
      {
        from_address: smtp.settings.smtp_user,
        to_addresses: 'Zoë <a@x.example>,b@x.example',
        cc_addresses: 'c@x.example, d@x.example',
        attachments: `RFI.pdf,hi.txt${',attachment'.repeat(8)}`,
      },
    ]);
  });

  it('deletes a PDF that was made for the message, whether or not it is sent', async () => {
    const { temp } = desktop().folders;
    mkdirSync(temp);
    for (const to of ['a@x.example', 'unknown@x.example']) {
      const { filePath } = await data(service.api.renderPdfToTemp({ html: '<p>RFI</p>' }));
      await send({ to, attachments: [{ path: filePath }] });
    }
    expect(smtp.received).toMatchObject([{ attachments: [{ content: expect.any(Buffer) }] }]);
    expect(readdirSync(temp)).toEqual([]);
  });

  it('sends and logs nothing of a message that is refused', async () => {
    const cases: [object, string][] = [
      [{ to: 'a@x.example\r\nBcc: spy@x.example' }, 'invalid_to'],
      [{ cc: [{ address: 'a@x.example' }] }, 'invalid_cc'],
      [{ subject: 'one\ntwo' }, 'invalid_subject'],
      [{ subject: null }, 'invalid_subject'],
      [{ attachments: ['a.pdf'] }, 'invalid_attachment'],
      [{ attachments: [{ content: '' }] }, 'attachment_requires_path_or_content'],
      [{ attachments: [{ path: `${service.userData}/../other.pdf` }] }, 'path_traversal: '],
      [{ attachments: [{ path: join(service.userData, 'gone.pdf') }] }, 'gone.pdf'],
      [{ to: 'unknown@x.example' }, 'No such mailbox'],
    ];
    for (const [message, text] of cases) expect(await send(message)).toEqual(refusal(text));
    await service.api.saveSettings({ smtp_pass: 'wrong' });
    expect(await send()).toEqual(refusal('refused the sign-in'));
    await service.api.saveSettings({ smtp_pass: '' });
    expect(await send()).toEqual(refusal('No mail password is stored'));
    await service.api.saveSettings({ smtp_secure: '1' });
    expect(await send()).toEqual(refusal('does not use SSL/TLS on this port'));
    await service.api.saveSettings({ smtp_user: '' });
    expect(await send()).toEqual(refusal('no sender'));
    await service.api.saveSettings({ smtp_host: '' });
    expect(await send()).toEqual(refusal('SMTP not configured'));
    expect([smtp.received, rows('select * from email_log')]).toEqual([[], []]);
  });

  it('reports a mail that went out as sent, with the recipients it missed, even when it cannot be logged', async () => {
    run('drop table email_log');
    expect(await data(send({ cc: 'unknown@x.example' }))).toEqual({ messageId: expect.any(String), rejected: ['unknown@x.example'] });
    expect(smtp.received).toHaveLength(1);
  });

  it('sends nothing to a server with the wrong certificate, and nothing twice when the connection drops', async ({ skip }) => {
    skip(!testCertificate(), 'This machine has no openssl to make a certificate.');
    let attempts = 0;
    const dropping = await startSmtpServer({
      ...testCertificate(),
      secure: true,
      onData(this: SMTPServer, stream) {
        attempts += 1;
        stream.resume().on('end', () => {
          for (const { _socket } of this.connections) _socket.destroy();
        });
      },
    });
    await service.api.saveSettings(dropping.settings);
    expect(await send()).toEqual(refusal('certificate is not trusted'));
    expect(dropping.logins).toEqual([]);
    await service.api.saveSettings({ ...dropping.settings, smtp_host: 'localhost' });
    expect(await send()).toEqual(refusal('may have arrived'));
    expect([attempts, rows('select * from email_log')]).toEqual([1, []]);
  });

  it('keeps the password from a server that offers no encryption', async () => {
    // Leads to this computer, but is not one of the names trusted as loopback.
    await service.api.saveSettings({ ...smtp.settings, smtp_host: '::ffff:127.0.0.1' });
    expect(await send()).toEqual(refusal('offers no encryption'));
    expect(smtp.logins).toEqual([]);
  });
});

describe('the password in a shared company', () => {
  const saveSettings = (settings: Record<string, unknown>) => data(service.api.saveSettings(settings));
  const reading = async () => {
    const found: string[] = [];
    for (const computer of ['office', 'site']) {
      sitAt(computer);
      if ((await send()).success) found.push(computer);
      else expect(await send()).toEqual(refusal('No mail password is stored'));
    }
    return found;
  };

  it('is kept for each computer on which it was typed, until it changes', async () => {
    const { smtp_pass, smtp_host } = smtp.settings;
    const typeOnBoth = async () => {
      for (const computer of ['office', 'site']) {
        sitAt(computer);
        await saveSettings({ smtp_pass });
      }
    };
    sitAt('office');
    await saveSettings({ smtp_pass });
    expect(await reading()).toEqual(['office']);
    await typeOnBoth();
    expect(await reading()).toEqual(['office', 'site']);
    // Earlier versions take the whole setting for one copy.
    expect(desktop().protect.unwrap(setting('smtp_pass'))).toBe(smtp_pass);
    expect(JSON.stringify(rows('select * from app_settings'))).not.toContain(smtp_pass);

    await saveSettings({ smtp_pass: 'changed' });
    await saveSettings({ smtp_pass });
    expect(await reading()).toEqual(['site']);
    for (const change of [{ smtp_host: 'mail.x.example' }, { smtp_pass: '' }]) {
      await typeOnBoth();
      await saveSettings(change);
      await saveSettings({ smtp_host });
      expect(await reading()).toEqual([]);
    }
  });
});

describe('the connection test', () => {
  const account = { host: 'mail.x.example', port: 587, secure: false, user: 'office@contractor.example', pass: '********' };

  it('refuses what is no public mail server', async () => {
    const cases: [object, string][] = [
      [{ host: ' ' }, 'SMTP host is required'],
      [{ host: 'a@b.example' }, 'SMTP host contains invalid characters'],
      ...['10.0.0.1', '2130706433', '0x7f000001', 'x.example:25'].map((host): [object, string] => [{ host }, 'no raw IPs']),
      ...['LocalHost', 'nas.lan'].map((host): [object, string] => [{ host }, 'not reachable from this app']),
      [{ port: 587.5 }, 'SMTP port must be'],
      [{ user: 'a\nb' }, 'SMTP credentials contain invalid characters'],
    ];
    for (const [change, text] of cases) expect(await service.api.testSMTP({ ...account, ...change })).toEqual(refusal(text));
  });

  it('uses the stored password only for the stored host and user', async () => {
    await service.api.saveSettings({ ...smtp.settings, smtp_host: account.host });
    expect(accountToTest(account).pass).toBe(smtp.settings.smtp_pass);
    for (const change of [{ host: 'evil.example' }, { user: 'other' }]) {
      expect(() => accountToTest({ ...account, ...change })).toThrow('Type the password to test a changed account');
    }
  });
});

describe('the scheduled report', () => {
  const HOUR = 3_600_000;
  const addProjects = () => {
    insertRow('projects', { name: 'School', status: 'Active', health: 'green', contract_value: 1_250_000.4 });
    insertRow('projects', { name: 'Demo', status: 'active', is_demo: 1 });
    insertRow('projects', { name: 'Done', status: 'Closed' });
  };

  it.each([
    ['weekly', '2027-01-03T12:00', '2027-01-04T07:00'],
    ['weekly', '2027-01-04T06:00', '2027-01-11T07:00'],
    ['weekly', '2027-03-13T12:00', '2027-03-15T07:00'],
    ['monthly', '2027-01-31T08:00', '2027-02-01T07:00'],
    ['monthly', '2027-12-01T06:00', '2028-01-01T07:00'],
  ])('%s, armed at %s, is due at %s', (type, now, due) => {
    expect(msUntilNext(type, new Date(now))).toBe(new Date(due).getTime() - new Date(now).getTime());
  });

  it('says why it sent nothing, and lists the active projects', async () => {
    const sendNow = () => data(service.api.sendReportNow());
    expect(await sendNow()).toMatchObject({ sent: false, reason: expect.stringContaining('recipient') });
    await service.api.setReportSchedule({ schedule: '', email: 'boss@x.example' });
    expect(await sendNow()).toMatchObject({ sent: false, reason: expect.stringContaining('no active project') });
    expect(await data(service.api.getReportSchedule())).toEqual({ schedule: 'none', email: 'boss@x.example', lastSent: null });
    addProjects();
    await service.api.setReportSchedule({ schedule: '', email: 'boss@x.example, unknown@x.example' });
    expect(await sendNow()).toEqual({ ok: true, sent: true, rejected: ['unknown@x.example'] });
    expect(smtp.received[0]?.text?.trim()).toMatch(/^Executive Report — [\d-]{10}\n\n• School — Active \/ green — Contract: \$1,250,000$/);
    expect((await data(service.api.getReportSchedule())).lastSent).not.toBeNull();
  });

  const FAKED = ['Date', 'setInterval', 'clearInterval'] as const;

  it('comes each month, also after a failure, and stops when cleared', async () => {
    addProjects();
    await service.api.saveSettings({ report_schedule: 'monthly', report_schedule_email: 'boss@x.example', smtp_pass: 'wrong' });
    vi.useFakeTimers({ now: new Date('2027-01-01T06:00'), toFake: [...FAKED] });
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    const advanceTo = (time: string) => vi.advanceTimersByTime(new Date(time).getTime() - Date.now());
    startReportSchedule();
    advanceTo('2027-02-01T07:00');
    await vi.waitFor(() => expect(logged).toHaveBeenCalledWith(expect.stringMatching(/^Scheduled report send failed: /)), 10_000);
    await service.api.saveSettings(smtp.settings);
    advanceTo('2027-03-01T07:00');
    await vi.waitFor(() => expect(smtp.received).toHaveLength(1), 10_000);
    expect(smtp.received[0]?.subject).toMatch(/^\[Project Report\] .+ — 2027-03-01$/);
    expect(smtp.logins).toHaveLength(2);
    clearReportSchedule();
    await vi.waitFor(async () => expect((await data(service.api.getReportSchedule())).lastSent).not.toBeNull(), 10_000);
    vi.advanceTimersByTime(HOUR);
    expect(vi.getTimerCount()).toBe(0);
  });

  it('comes soon after the computer wakes up, if it slept through the report time', async () => {
    addProjects();
    await service.api.saveSettings({ report_schedule: 'weekly', report_schedule_email: 'boss@x.example' });
    vi.useFakeTimers({ now: new Date('2027-01-03T12:00'), toFake: [...FAKED] });
    startReportSchedule();
    vi.setSystemTime(new Date('2027-01-04T08:30'));
    vi.advanceTimersByTime(2 * 60_000);
    await vi.waitFor(() => expect(smtp.received).toHaveLength(1), 10_000);
  });

  it('is sent by the computer on which the mail password was typed last, and by no other', async () => {
    addProjects();
    await service.api.saveSettings({ report_schedule: 'weekly', report_schedule_email: 'boss@x.example' });
    for (const computer of ['office', 'site']) {
      sitAt(computer);
      await service.api.saveSettings({ smtp_pass: smtp.settings['smtp_pass'] });
    }
    vi.useFakeTimers({ now: new Date('2027-01-03T12:00'), toFake: [...FAKED] });
    sitAt('office');
    startReportSchedule();
    vi.advanceTimersByTime(24 * HOUR);
    sitAt('site');
    vi.advanceTimersByTime(7 * 24 * HOUR);
    await vi.waitFor(() => expect(smtp.received).toHaveLength(1), 10_000);
    expect(smtp.received[0]?.subject).toContain('2027-01-11');
  });

  it('is not sent once another computer has turned it off', async () => {
    addProjects();
    await service.api.saveSettings({ report_schedule: 'weekly', report_schedule_email: 'boss@x.example' });
    vi.useFakeTimers({ now: new Date('2027-01-03T12:00'), toFake: [...FAKED] });
    startReportSchedule();
    await service.api.saveSettings({ report_schedule: 'none' });
    vi.advanceTimersByTime(24 * HOUR);
    vi.useRealTimers();
    // One that was sent by the timer would arrive before this one.
    await service.api.sendReportNow();
    expect(smtp.received).toHaveLength(1);
  });
});
