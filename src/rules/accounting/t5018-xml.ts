import { DISPLAY_NAME } from '../../data/product.ts';
import { provinceCode } from '../law/tax.ts';
import { toIsoDate } from '../values/dates.ts';
import { SECRET_MASK } from '../values/secrets.ts';
import { isEmail } from '../values/text.ts';
import { isNothing, strictNum, sumOf } from '../values/values.ts';
import { T5018_RECIPIENT_TYPES, T5018_REPORT_TYPES } from './t5018.ts';
import { digitsOf, isValidFilerBn15, isValidRecipientBn15, isValidSin } from './tax-numbers.ts';

type Text = string | null | undefined;

interface Address {
  street?: Text;
  city?: Text;
  prov?: Text;
  /** Three letters. */
  country?: Text;
  postal?: Text;
}

interface Filer {
  name: string;
  address: Address;
  bn15Rz: string;
}

interface Contact {
  name: string;
  areaCode: string;
  phone: string;
  ext?: string;
  email: string;
}

export interface T5018Slip {
  recipientName: Text;
  recipientAddress: Address;
  recipientType: string;
  bn15?: Text;
  sin?: Text;
  reportPeriodEndDate: string;
  contractPaymentAmount: number;
  reportYear: string;
}

export interface T5018Return {
  filer: Filer;
  /** Missing fields default to the filer's. */
  transmitter?: Partial<Filer>;
  contact: Contact;
  reportPeriodEndDate: string;
  langCd?: string;
  reportType?: string;
  submissionRefId?: string;
  slips: readonly T5018Slip[];
}

export interface BuiltT5018 {
  /** Missing when validation failed. */
  xml: string | null;
  errors: string[];
  warnings: string[];
  slipCount: number;
  totalAmount: number;
  submissionRefId?: string;
}

const NAMESPACE = 'http://www.cra-arc.gc.ca/xmlns/ireturn/2-6-1';
const MOST_PAPER_SLIPS = 5;
const { INDIVIDUAL, CORPORATION, PARTNERSHIP } = T5018_RECIPIENT_TYPES;

// Checks

function slipErrors(slip: T5018Slip): (string | false)[] {
  const { recipientType: type, sin, bn15 } = slip;
  const isFirm = type === CORPORATION || type === PARTNERSHIP;
  return [
    !slip.recipientName && 'recipientName missing',
    !slip.reportPeriodEndDate && 'reportPeriodEndDate missing',
    !Number.isFinite(Number(slip.contractPaymentAmount)) && 'contractPaymentAmount must be a number',
    // Even a mistyped SIN is sensitive: it is nearly the real one.
    type === INDIVIDUAL && !isValidSin(sin) && `SIN failed Luhn check (${sin ? SECRET_MASK : ''})`,
    isFirm && !isValidRecipientBn15(bn15) && `recipient BN15 failed validation (${bn15 ?? ''})`,
    type !== INDIVIDUAL && !isFirm && "recipientType must be '1', '3' or '4'",
  ];
}

function returnErrors({ filer, transmitter, contact, langCd, slips }: T5018Return): string[] {
  return [
    !isValidFilerBn15(filer.bn15Rz) &&
      `Filer BN15 invalid: must be 9-digit BN + RZ + 4 digits with valid Luhn checksum. Got: ${filer.bn15Rz}`,
    !isValidFilerBn15(transmitter?.bn15Rz || filer.bn15Rz) && 'Transmitter BN15 invalid (Luhn checksum failure on first 9 digits).',
    !isEmail(contact.email) && 'Contact email is required and must be valid (CRA format-validates).',
    !['E', 'F'].includes(langCd || 'E') && "Language code must be 'E' or 'F' (mandatory since 2025).",
    slips.length === 0 && 'At least one slip is required.',
    ...slips.flatMap((slip, index) => slipErrors(slip).map(error => error && `Slip #${index + 1}: ${error}`)),
  ].filter(error => error !== false);
}

// Elements

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' };

/** Control characters become a space: most are not allowed in XML at all, and a line end would add a line to the file. */
const escapeXml = (value: unknown): string =>
  String(value ?? '')
    .replace(/[\p{Cc}\p{Cs}\ufffe\uffff]+/gu, ' ')
    .replace(/[&<>"']/g, sign => ENTITIES[sign]);

const xmlGroup = (name: string, children: string[]): string => `<${name}>${children.join('')}</${name}>`;
const xmlElement = (name: string, value?: Text | number): string => (isNothing(value) ? `<${name}/>` : xmlGroup(name, [escapeXml(value)]));

const upper = (text: Text) => (text ?? '').toUpperCase();
const nameGroup = (group: string, name: Text) => xmlGroup(group, [xmlElement('l1_nm', name)]);

const addressGroup = (group: string, { street, city, prov, country, postal }: Address) =>
  xmlGroup(group, [
    xmlElement('addr_l1_txt', upper(street)),
    xmlElement('cty_nm', upper(city)),
    xmlElement('prov_cd', provinceCode(prov)),
    xmlElement('cntry_cd', upper(country) || 'CAN'),
    xmlElement('pstl_cd', upper(postal).replace(/\s/g, '')),
  ]);

const contactGroup = (contact: Contact, { withExtension = false } = {}) =>
  xmlGroup('CNTC', [
    xmlElement('cntc_nm', contact.name),
    xmlElement('cntc_area_cd', contact.areaCode),
    xmlElement('cntc_phn_nbr', contact.phone),
    withExtension ? xmlElement('cntc_extn_nbr', contact.ext) : '',
    xmlElement('cntc_email_area', contact.email),
  ]);

const buildT619Xml = ({ filer, transmitter, contact, langCd, reportType }: T5018Return, submissionRefId: string) =>
  xmlGroup('T619', [
    xmlElement('sbmt_ref_id', submissionRefId),
    xmlElement('rpt_tcd', reportType || T5018_REPORT_TYPES.ORIGINAL),
    xmlGroup('TransmitterAccountNumber', [xmlElement('bn15', upper(transmitter?.bn15Rz || filer.bn15Rz))]),
    xmlElement('summ_cnt', 1),
    xmlElement('lang_cd', langCd || 'E'),
    nameGroup('TransmitterName', transmitter?.name || filer.name),
    xmlElement('TransmitterCountryCode', 'CAN'),
    contactGroup(contact, { withExtension: true }),
  ]);

const buildT5018SlipXml = (slip: T5018Slip) =>
  xmlGroup('T5018Slip', [
    nameGroup('RECIPIENT_NAME', upper(slip.recipientName)),
    addressGroup('RECIPIENT_ADDRESS', slip.recipientAddress),
    slip.recipientType === INDIVIDUAL ? xmlElement('sin', digitsOf(slip.sin)) : xmlElement('bn', upper(slip.bn15)),
    xmlElement('rcpt_tcd', slip.recipientType),
    xmlElement('rpt_per_endg_dt', slip.reportPeriodEndDate),
    xmlElement('ctrct_pmt_amt', strictNum(slip.contractPaymentAmount).toFixed(2)),
    xmlElement('rpt_yr', slip.reportYear),
  ]);

const buildT5018SummaryXml = ({ filer, contact, reportPeriodEndDate, slips }: T5018Return, total: number) =>
  xmlGroup('T5018Summary', [
    xmlGroup('FILER_AMENDMENT_NOTE', [xmlElement('fileramendmentnote_text')]),
    nameGroup('FLR_NM', upper(filer.name)),
    addressGroup('FLR_ADDR', filer.address),
    xmlElement('bn', upper(filer.bn15Rz)),
    xmlElement('rpt_per_endg_dt', reportPeriodEndDate),
    xmlElement('slp_cnt', slips.length),
    xmlElement('tot_ctrct_pmt_amt', total.toFixed(2)),
    contactGroup(contact),
  ]);

const drawReference = (now: Date) => `${upper(DISPLAY_NAME)}${toIsoDate(now).replaceAll('-', '')}${String(now.getTime()).slice(-3)}`;

/** Checks a return and, when nothing is wrong with it, writes it in the CRA's XML format for information returns. */
export function buildT5018Xml(filing: T5018Return, now: Date): BuiltT5018 {
  const slipCount = filing.slips.length;
  const totalAmount = sumOf(filing.slips, slip => strictNum(slip.contractPaymentAmount));
  const errors = returnErrors(filing);
  const warnings = slipCount <= MOST_PAPER_SLIPS ? [`Only ${slipCount} slip(s) — paper filing still permitted, but XML works.`] : [];
  const checked = { errors, warnings, slipCount, totalAmount };
  if (errors.length > 0) return { xml: null, ...checked };

  const submissionRefId = filing.submissionRefId || drawReference(now);
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<Submission xmlns="${NAMESPACE}">`,
    buildT619Xml(filing, submissionRefId),
    '<Return>',
    '<T5018>',
    filing.slips.map(buildT5018SlipXml).join(''),
    buildT5018SummaryXml(filing, totalAmount),
    '</T5018>',
    '</Return>',
    '</Submission>',
  ];
  return { xml: `${lines.join('\n')}\n`, ...checked, submissionRefId };
}
