/** The sections of a bidding document with their default texts, written for Ontario. The user overwrites what stands in square brackets. */

const RULE = '─'.repeat(41);

export const BID_SECURITY_SENTENCE = 'A bid bond of 10% of the total bid price (or certified cheque) is required with submission.';

const cover = `[COMPANY NAME]
[Company Address]
[City, Province, Postal Code]
[Phone] | [Email] | [Website]

${RULE}
BID SUBMISSION
${RULE}

Project Name: [PROJECT NAME]
Project Location: [ADDRESS]
Owner / General Contractor: [OWNER/GC NAME]
Bid Due: [DATE] at [TIME]
Bid Validity: 60 days from the submission date

Prepared By: [CONTACT NAME], [TITLE]
Date Prepared: [DATE]`;

const invitation = `INVITATION TO BID

[COMPANY NAME] is invited to submit a bid for the scope of work described below.

Project: [PROJECT NAME]
Location: [ADDRESS]
Owner: [OWNER]

Scope includes but is not limited to:
  • [Scope Item 1]
  • [Scope Item 2]
  • [Scope Item 3]

The bidder shall include all labour, material, equipment and supervision needed to complete the work in accordance with the contract documents.

Bids are due: [DATE] at [TIME]
Submit to: [CONTACT NAME]
At: [Email / Address]`;

const instructions = `INSTRUCTIONS TO BIDDERS (CCDC 23)

1. BID DOCUMENTS
Bidders shall examine all drawings, specifications and addenda before submitting a bid.

2. ADDENDA
Every addendum must be acknowledged in the bid form. A bid that fails to do so may be found non-compliant.

3. SUBMISSION
Submit the bid in a sealed envelope marked with the project name, the bidder's name and the bid due date and time.

4. BID SECURITY
${BID_SECURITY_SENTENCE}

5. COMPLIANCE WITH LAWS
All work shall comply with Canadian laws, the Ontario Building Code and all applicable standards.

6. WORKPLACE SAFETY
The bidder shall comply with the Occupational Health and Safety Act (Ontario) and all WSIB requirements.

7. HST
All prices are exclusive of HST, which will be added where applicable.`;

const bidForm = `BID FORM

TO: [OWNER / GENERAL CONTRACTOR NAME]
FROM: [COMPANY NAME]

Having examined the bid documents, we offer to perform the work of [PROJECT NAME] for the following stipulated sum:

Base Bid (excluding HST): $____________________
HST (13%): $____________________
Total Bid: $____________________

Alternates:
  1. [Description] - ADD / DEDUCT $______________
  2. [Description] - ADD / DEDUCT $______________

Unit Prices:
  1. [Description] - $______________ per [unit]

This bid is valid until: ____________________

Addenda acknowledged: No. ____  No. ____  No. ____

Company: ______________________________

Authorized Signature: ______________________________

Name and Title: ______________________________

Date: ____________________

Phone: ____________________  Email: ____________________`;

const scope = `SCOPE OF WORK

1. GENERAL
Furnish and install all work of this scope as shown on the drawings and described in the specifications.

2. INCLUDED SCOPE
[ ] [Item 1 - e.g., Supply and install exterior cladding system]
[ ] [Item 2 - e.g., Flashings, sealants, and trim]
[ ] [Item 3 - e.g., Insulation as shown]
[ ] All anchorage and attachment hardware
[ ] Protection of adjacent work
[ ] Cleanup and disposal of waste

3. EXCLUDED SCOPE
[X] Structural steel or concrete substrate
[X] Permits and inspection fees (unless noted)
[X] Painting (unless noted)
[X] [Add exclusions as applicable]

4. ALLOWANCES
Cash allowance for [item]: $______________

5. PROVISIONAL SUMS
Provisional sum for [item]: $______________`;

const schedule = `PROJECT SCHEDULE

Anticipated Commencement Date: [DATE]
Substantial Completion Date: [DATE]
Total Duration: [X weeks / months]

Key Milestones:

Milestone | Target Date
-----------------------
Award / Notice to Proceed | [DATE]
Shop Drawing Submission | [DATE]
Shop Drawing Approval | [DATE]
Material Delivery | [DATE]
Site Mobilization | [DATE]
Work Commencement | [DATE]
Substantial Completion | [DATE]
Final Inspection | [DATE]
Deficiency Correction | [DATE]

Note: This schedule may change because of weather, owner-supplied items or general contractor coordination.`;

const terms = `TERMS AND CONDITIONS

1. CONTRACT
An accepted bid forms a CCDC 2 stipulated price contract, latest edition, unless otherwise agreed.

2. PAYMENT TERMS
Progress payments are due within 28 days of a properly submitted invoice under the Ontario Construction Act.
Holdback: 10% under Part II of the Construction Act.

3. LIEN RIGHTS
The bidder retains all rights under the Ontario Construction Act, including the right to register a claim for lien.

4. INSURANCE
  • Commercial general liability: $2,000,000 per occurrence
  • Automobile liability: $2,000,000
  • WSIB coverage with a current clearance certificate

5. WARRANTY
All work is warranted for at least one year from the date of substantial completion.

6. DISPUTE RESOLUTION
Disputes are resolved as provided in CCDC 2.

7. GOVERNING LAW
The laws of the Province of Ontario govern this bid and any contract that results from it.`;

const appendix = `APPENDIX

Appendix A - Company Profile & References

Company Name: [COMPANY NAME]
Years in Business: [X years]
Licence / Registration No.: [Number]
WSIB Account No.: [Number]

Key Personnel:
  • [Name], [Title] - [Experience]
  • [Name], [Title] - [Experience]

Project References (last 3 years):
  1. Project: [Name] | Owner / GC: [Name] | Value: [Amount] | Contact: [Name, Phone]
  2. Project: [Name] | Owner / GC: [Name] | Value: [Amount] | Contact: [Name, Phone]

Appendix B - Supporting Documents

[ ] WSIB clearance certificate
[ ] Certificate of insurance
[ ] Bid bond
[ ] HST registration number
[ ] [Other as required]`;

export interface BidDocumentSection {
  id: string;
  title: string;
  content: string;
}

export const BID_DOCUMENT_SECTIONS: readonly BidDocumentSection[] = [
  { id: 'cover', title: 'Cover Page', content: cover },
  { id: 'invitation', title: 'Invitation to Bid', content: invitation },
  { id: 'instructions', title: 'Instructions to Bidders', content: instructions },
  { id: 'bid_form', title: 'Bid Form', content: bidForm },
  { id: 'scope', title: 'Scope of Work', content: scope },
  { id: 'schedule', title: 'Project Schedule', content: schedule },
  { id: 'terms', title: 'Terms & Conditions', content: terms },
  { id: 'appendix', title: 'Appendix', content: appendix },
];
