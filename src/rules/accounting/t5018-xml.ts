import { provinceCode } from '../law/tax.ts';
import { SECRET_MASK } from '../values/secrets.ts';
import { isEmail } from '../values/text.ts';
import { strictNum, sumOf } from '../values/values.ts';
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

interface BuiltT5018 {
  /** Missing when validation failed. */
  xml: string | null;
  errors: string[];
  warnings: string[];
  slipCount: number;
  totalAmount: number;
  submissionRefId?: string;
}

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
    (isFirm || Boolean(bn15)) && !isValidRecipientBn15(bn15) && `recipient BN15 failed validation (${bn15 ?? ''})`,
    type !== INDIVIDUAL && !isFirm && "recipientType must be '1', '3' or '4'",
  ];
}

function returnErrors({ filer, transmitter, contact, langCd, slips }: T5018Return): string[] {
  return [
    !isValidFilerBn15(filer.bn15Rz) &&
      `Filer BN15 invalid: must be 9-digit BN + RZ + 4 digits with valid Luhn checksum. Got: ${filer.bn15Rz}`,
    !isValidFilerBn15(transmitter?.bn15Rz || filer.bn15Rz) && 'Transmitter BN15 invalid (Luhn checksum failure on first 9 digits).',
    !contact.name.trim() && 'Contact name is required: the company or the person to call.',
    !isEmail(contact.email) && 'Contact email is required and must be valid (CRA format-validates).',
    !/^\d{10}$/.test(contact.areaCode + contact.phone) && 'Contact phone is required: ten digits, with the area code.',
    !['E', 'F'].includes(langCd || 'E') && "Language code must be 'E' or 'F' (mandatory since 2025).",
    slips.length === 0 && 'At least one slip is required.',
    ...slips.flatMap((slip, index) => slipErrors(slip).map(error => error && `Slip #${index + 1}: ${error}`)),
  ].filter(error => error !== false);
}

// Elements

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' };

/** The schema refuses empty elements, so one without a value is left out. */
function xmlElement(name: string, value: string | number): string {
  const text = String(value).replace(/[&<>"']/g, sign => ENTITIES[sign]);
  return text && `<${name}>${text}</${name}>`;
}

const xmlGroup = (name: string, children: string[]): string => `<${name}>${children.join('')}</${name}>`;

/** Control characters become a space: most are not allowed in XML at all, and a line end would add a line to the file. */
const plain = (text: Text): string => (text ?? '').replace(/[\s\p{Cc}\p{Cs}\ufffe\uffff]+/gu, ' ').trim();

/** The schema limits the length of each text. A longer one goes on in the next element, between two words where it can. */
function xmlLines(names: string[], text: Text, length = 30): string[] {
  let rest = plain(text).toUpperCase();
  return names.map(name => {
    const [line] = new RegExp(`^.{0,${length}}(?= |$)|^.{${length}}`).exec(rest)!;
    rest = rest.slice(line.length).trim();
    return xmlElement(name, line);
  });
}

/** Reads "Dana Roy" and "Roy, Dana" alike. */
function personName(name: Text): string {
  const words = plain(name).split(' ');
  const [surname, given] = plain(name).includes(',') ? plain(name).split(',') : [words.pop(), words.join(' ')];
  return xmlGroup('RCPNT_NM', [...xmlLines(['snm'], surname, 20), ...xmlLines(['gvn_nm'], given, 12)]);
}

const addressGroup = (group: string, { street, city, prov, country, postal }: Address) =>
  xmlGroup(group, [
    ...xmlLines(['addr_l1_txt', 'addr_l2_txt'], street),
    ...xmlLines(['cty_nm'], city, 28),
    xmlElement('prov_cd', provinceCode(prov)),
    xmlElement('cntry_cd', plain(country).toUpperCase() || 'CAN'),
    ...xmlLines(['pstl_cd'], (postal ?? '').replace(/\s/g, ''), 10),
  ]);

/** Only the transmitter's contact has an e-mail address. */
const contactGroup = ({ name, areaCode, phone }: Contact, email = '') =>
  xmlGroup('CNTC', [
    ...xmlLines(['cntc_nm'], name, 22),
    xmlElement('cntc_area_cd', areaCode),
    xmlElement('cntc_phn_nbr', `${phone.slice(0, 3)}-${phone.slice(3)}`),
    xmlElement('cntc_email_area', email),
  ]);

const buildT619Xml = ({ filer, transmitter, contact, langCd }: T5018Return, submissionRefId: string) =>
  xmlGroup('T619', [
    xmlGroup('TransmitterAccountNumber', [xmlElement('bn15', (transmitter?.bn15Rz || filer.bn15Rz).toUpperCase())]),
    xmlElement('sbmt_ref_id', submissionRefId),
    xmlElement('summ_cnt', 1),
    xmlElement('lang_cd', langCd || 'E'),
    xmlGroup('TransmitterName', xmlLines(['l1_nm'], transmitter?.name || filer.name)),
    xmlElement('TransmitterCountryCode', 'CAN'),
    contactGroup(contact, contact.email),
  ]);

function buildT5018SlipXml(slip: T5018Slip, { filer, reportType }: T5018Return) {
  const isPerson = slip.recipientType === INDIVIDUAL;
  return xmlGroup('T5018Slip', [
    isPerson ? personName(slip.recipientName) : xmlGroup('CORP_PTNRP_NM', xmlLines(['l1_nm', 'l2_nm'], slip.recipientName)),
    // A slip must name both numbers. Zeros stand for the one that the recipient does not have.
    xmlElement('sin', isPerson ? digitsOf(slip.sin) : '000000000'),
    xmlElement('rcpnt_bn', isValidRecipientBn15(slip.bn15) ? slip.bn15!.toUpperCase() : '000000000RC0000'),
    xmlElement('rcpnt_tcd', slip.recipientType),
    addressGroup('RCPNT_ADDR', slip.recipientAddress),
    xmlElement('bn', filer.bn15Rz.toUpperCase()),
    xmlElement('sbctrcr_amt', strictNum(slip.contractPaymentAmount).toFixed(2)),
    xmlElement('rpt_tcd', reportType || T5018_REPORT_TYPES.ORIGINAL),
  ]);
}

function buildT5018SummaryXml({ filer, contact, reportPeriodEndDate, reportType, slips }: T5018Return, total: number) {
  const [year, month, day] = reportPeriodEndDate.split('-');
  return xmlGroup('T5018Summary', [
    xmlElement('bn', filer.bn15Rz.toUpperCase()),
    xmlGroup('PAYR_NM', xmlLines(['l1_nm', 'l2_nm', 'l3_nm'], filer.name)),
    addressGroup('PAYR_ADDR', filer.address),
    contactGroup(contact),
    xmlGroup('PRD_END_DT', [xmlElement('dy', day), xmlElement('mo', month), xmlElement('yr', year)]),
    xmlElement('slp_cnt', slips.length),
    xmlElement('tot_sbctrcr_amt', total.toFixed(2)),
    xmlElement('rpt_tcd', reportType || T5018_REPORT_TYPES.ORIGINAL),
  ]);
}

/** At most 8 characters, and another one for each file. */
const drawReference = (now: Date) => now.getTime().toString(36).slice(-8).toUpperCase();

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
    '<Submission>',
    buildT619Xml(filing, submissionRefId),
    '<Return>',
    '<T5018>',
    filing.slips.map(slip => buildT5018SlipXml(slip, filing)).join(''),
    buildT5018SummaryXml(filing, totalAmount),
    '</T5018>',
    '</Return>',
    '</Submission>',
  ];
  return { xml: `${lines.join('\n')}\n`, ...checked, submissionRefId };
}
