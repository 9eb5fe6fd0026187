/** The sales taxes as quotes and invoices name them, in English and French. */
export const TAX_NAME = 'HST|TVH|GST|TPS|PST|RST|QST|TVQ';

/** "T.P.S." is TPS, and "Harmonized Sales Tax" is HST. */
export const withPlainTaxNames = (text: string): string =>
  text
    .replace(/\b(?:[GHPQR]\.\s?S\.\s?T|T\.\s?P\.\s?S|T\.\s?V\.\s?[HQ])\b\.?/gi, name => name.replace(/[.\s]/g, ''))
    .replace(/\b([ghpqr])(?:armoni[sz]ed|oods (?:and|&)|rovincial|u[eé]bec|etail) (?:sales|services) tax\b/gi, '$1ST');
