/** The hosted service that proves who owns an e-mail address. A release that has none leaves the key empty. */
export const hostedBackend = {
  address: 'https://id.tessaline.example',
  /** Known to everybody: it only names the application. */
  publicKey: '',
};
