/*
 * Saves the company's settings for the sample, and exports the answers to the first-use prompts
 * separately, so that they can be used without the company details. The fill turns the inline SVG
 * logo into a PNG, wraps it in a data URL and sends it with all the other settings in a single
 * save.
 */
import sharp from 'sharp';
import { data } from '../answer.ts';
import type { Sample } from '../sample.ts';

/** The settings of a company that has answered the welcome wizard and every first-use prompt. */
export const FIRST_USE_DONE = {
  hbk_onboarding_completed_v1: 'true',
  telemetry_opted_in: '0',
  telemetry_consent_at: '2026-01-05T15:00:00.000Z',
  sample_project_dismissed_at: '2026-01-05T15:00:00.000Z',
  mail_link_prompt_dismissed: '1',
};

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160">
  <rect width="160" height="160" rx="20" fill="#12335b"/>
  <path d="M40 36h22v34h36V36h22v76H98V88H62v24H40z" fill="#fff"/>
  <path d="M28 122h104v10H28z" fill="#38bdf8"/>
</svg>`;

export default async function fillSettings({ api }: Sample) {
  // The SVG text is drawn to PNG bytes in memory, which then go into the setting as base64, so the
  // logo needs no file on disk.
  const logo = await sharp(Buffer.from(LOGO)).png().toBuffer();
  await data(
    api.saveSettings({
      ...FIRST_USE_DONE,
      logo_path: `data:image/png;base64,${logo.toString('base64')}`,
      company_tagline: 'Schools, clinics and civic buildings since 1987',
      company_address: '240 Commissioners Street, Unit 12',
      company_postal: 'M4M 1A9',
      company_phone: '416-555-0142',
      company_email: 'office@harbourline.example',
      company_website: 'www.harbourline.example',
      contact_name: 'Dana Okafor',
      contact_title: 'Senior Estimator',
      contact_phone: '416-555-0147',
      contact_email: 'dana@harbourline.example',
      gst_number: '812345676 RT0001',
      cra_filer_bn15: '812345676RZ0001',
      wsib_number: '4471920',
      certifier_name: 'Karen Whitfield',
      certifier_firm: 'Whitfield Lindqvist Architects',
      certifier_title: 'Principal Architect',
    }),
  );
}
