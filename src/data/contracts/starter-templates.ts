/** Contract texts that come with the program. `{{name}}` is a merge field. */

export const SIGNATURE_LINE = `${'_'.repeat(31)}    Date: ${'_'.repeat(14)}`;

/**
 * Joins the role, an empty line, the signature line and any further lines.
 * `signatureBlock('BUYER:')` gives three lines and ends at the rule; the subcontract's calls give
 * five, with the signatory caption and the party's name below. The contract texts call it while
 * they are being built at module load, so it and `SIGNATURE_LINE` must stay above them, or the
 * load fails with a ReferenceError.
 */
const signatureBlock = (role: string, ...lines: string[]) => [role, '', SIGNATURE_LINE, ...lines].join('\n');

/**
 * Merge fields pass through the template literal untouched, since double braces without a leading
 * dollar sign mean nothing to JavaScript. Those given to `signatureBlock` are ordinary quoted
 * strings and survive in the same way. No dollar sign stands before `contract_amount`, so a value
 * of 12,500 prints without one, unlike the amounts in the three texts below. `lien_statute` and
 * `province` each occur more than once, so a merge has to replace every occurrence.
 */
const subcontract = `SUBCONTRACT AGREEMENT

This Subcontract Agreement is made on {{date}} between:

GENERAL CONTRACTOR: {{gc_name}}
Address: {{gc_address}}

SUBCONTRACTOR: {{sub_name}}
Address: {{sub_address}}

PROJECT: {{project_name}}
Location: {{project_address}}

1. SCOPE OF WORK
The Subcontractor shall supply all labour, materials, equipment and supervision needed to complete:
{{sub_trade}} — as shown on the Contract Documents and Drawings

2. CONTRACT AMOUNT
The General Contractor shall pay the Subcontractor {{contract_amount}} (CAD, excluding HST). HST is added at the prevailing rate.

3. SCHEDULE
Commencement: {{start_date}}
Substantial completion: {{end_date}}

4. HOLDBACK
A holdback of {{holdback_pct}}% is retained from each payment under the {{lien_statute}}. It is released after the holdback period has ended with no liens preserved.

5. PAYMENT TERMS
The Subcontractor shall submit monthly progress claims for the work completed. {{payment_terms}}

6. INSURANCE
For as long as the work lasts, the Subcontractor shall carry:
• Commercial general liability insurance of at least {{cgl_limit}} per occurrence
• Workers' compensation coverage with {{wcb}}
• Any other insurance that the Contract Documents require

7. WORKPLACE SAFETY
The Subcontractor shall comply with the occupational health and safety legislation of {{province}} and with the safety rules of the site.

8. DISPUTE RESOLUTION
A dispute goes to adjudication under the {{lien_statute}} where that is available, then to mediation or arbitration, before either party begins litigation.

9. GOVERNING LAW
This Agreement is governed by the laws of the Province of {{province}}, Canada.

IN WITNESS WHEREOF the parties have signed this Agreement.

${signatureBlock('GENERAL CONTRACTOR:', 'Authorized Signatory', '{{gc_name}}')}

${signatureBlock('SUBCONTRACTOR:', 'Authorized Signatory', '{{sub_name}}')}`;

/**
 * The backslash before the dollar sign matters. Without it, the dollar sign and the first brace
 * would open a JavaScript interpolation, and `supply_amount` would be read as a variable that
 * doesn't exist. With it, the stored text keeps a literal dollar sign followed by the field, so a
 * value of 12,500 prints as $12,500 and must not bring its own sign.
 */
const supply = `SUPPLY AGREEMENT

This Supply Agreement is made on {{date}} between:

SUPPLIER: {{supplier_name}}
BUYER:    {{buyer_name}}
PROJECT:  {{project_name}}

1. SUPPLY OBLIGATION
The Supplier shall supply the following, new and as specified:
{{material_description}}

2. PRICE
Total supply price: \${{supply_amount}} (CAD, excluding applicable taxes)

3. DELIVERY
The Supplier shall deliver no later than {{delivery_date}}, to {{project_address}}.

4. PAYMENT TERMS
{{payment_terms}}
Where the supply is lienable, a {{holdback_pct}}% holdback is retained under the {{lien_statute}}.

5. WARRANTY
The Supplier warrants the goods against defects in materials and workmanship for {{warranty_period}} from delivery.

6. TITLE AND RISK
Title and risk pass to the Buyer on delivery and acceptance at the site.

7. GOVERNING LAW
This Agreement is governed by the laws of the Province of {{province}}, Canada.

${signatureBlock('SUPPLIER:')}

${signatureBlock('BUYER:')}`;

/**
 * The $500 expense limit needs no backslash, because a dollar sign opens an interpolation only
 * before a brace; `fee_amount` does need one. The limit, the 30-day invoice term and the 14 days'
 * notice are fixed wording here, whereas the two agreements above take their payment terms from a
 * field.
 */
const professional = `PROFESSIONAL SERVICES AGREEMENT

This Professional Services Agreement is made on {{date}} between:

CLIENT: {{client_name}}
CONSULTANT: {{consultant_name}}
PROJECT: {{project_name}}

1. SERVICES
The Consultant shall provide the following services with the care and skill usual in its profession:
{{scope_of_services}}

2. COMPENSATION
Fee: \${{fee_amount}} ({{fee_type}})
Expenses are reimbursed at cost. An expense above $500 needs the Client's prior written approval.

3. SCHEDULE
Start: {{start_date}}
End: {{end_date}}

4. INVOICING
The Consultant shall invoice monthly. Invoices are due within 30 days.

5. CONFIDENTIALITY
Each party shall keep the other's non-public information confidential and use it for this project only.

6. INTELLECTUAL PROPERTY
The work produced under this Agreement becomes the Client's property upon full payment.

7. TERMINATION
Either party may end this Agreement on 14 days' written notice. Services performed until then are paid for.

8. LIMITATION OF LIABILITY
The Consultant's liability under this Agreement is limited to the fees paid.

9. GOVERNING LAW
This Agreement is governed by the laws of the Province of {{province}}, Canada.

${signatureBlock('CLIENT:', '{{client_name}}')}

${signatureBlock('CONSULTANT:', '{{consultant_name}}')}`;

/**
 * Has no `province` field, as the letter names no governing law. `recipient_name` appears in the
 * heading and again under the second signature, while the sender's block ends at the rule with no
 * printed name.
 */
const letterOfIntent = `LETTER OF INTENT

Date: {{date}}

TO: {{recipient_name}}
RE: {{project_name}}

We confirm our intent to enter into a contract with you for the work summarized below.

SCOPE SUMMARY: {{scope_summary}}

INTENDED CONTRACT AMOUNT: \${{intended_amount}} (CAD, plus applicable taxes)

This letter is valid until {{validity_date}}, pending:
• Completion of the contract negotiations
• Receipt of the required certificates and documents
• Approval by the authorized signatories of both parties

This letter binds neither party. No work is to start before a formal contract has been signed.

Please sign and return a copy to acknowledge it.

${signatureBlock('Authorized by:')}

${signatureBlock('Acknowledged by:', '{{recipient_name}}')}`;

/** Shaped like a stored template. `variables` gives the order in which the fields are asked for. */
const starter = (id: string, name: string, type: string, body: string, variables: string[]) => ({
  id,
  name,
  type,
  body,
  variables: JSON.stringify(variables),
});

/**
 * The lists are written by hand and nothing checks them against the bodies, so a field added to a
 * text must be added to its list too. `date` occurs in all four bodies but in none of the lists,
 * so it has to be filled from elsewhere. The order may differ from the text: the professional
 * agreement lists `consultant_name` first, though its body names the client first. `starter` turns
 * each list into a JSON string, so a reader must parse `variables` before looping over it.
 */
export const STARTER_TEMPLATES = [
  starter('starter-subcontract', 'Subcontract Agreement (short form)', 'Subcontract Agreement', subcontract, [
    'project_name',
    'project_address',
    'gc_name',
    'gc_address',
    'sub_name',
    'sub_address',
    'sub_trade',
    'contract_amount',
    'start_date',
    'end_date',
    'holdback_pct',
    'lien_statute',
    'payment_terms',
    'cgl_limit',
    'wcb',
    'province',
  ]),
  starter('starter-supply', 'Supply Agreement', 'Supply Agreement', supply, [
    'supplier_name',
    'buyer_name',
    'project_name',
    'material_description',
    'supply_amount',
    'delivery_date',
    'payment_terms',
    'warranty_period',
    'holdback_pct',
    'lien_statute',
    'project_address',
    'province',
  ]),
  starter('starter-professional', 'Professional Services Agreement', 'Professional Services Agreement', professional, [
    'consultant_name',
    'client_name',
    'project_name',
    'scope_of_services',
    'fee_amount',
    'fee_type',
    'start_date',
    'end_date',
    'province',
  ]),
  starter('starter-loi', 'Letter of Intent', 'Letter of Intent', letterOfIntent, [
    'recipient_name',
    'project_name',
    'scope_summary',
    'intended_amount',
    'validity_date',
  ]),
];
