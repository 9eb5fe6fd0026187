/** The application's identity. The folder name and the id must stay the same across releases, even if the product is renamed. */
export const APP_IDENTITY = Object.freeze({
  NAME: 'harbrook-suite',
  PRODUCT_NAME: 'Tessaline',
  APP_ID: 'com.quillmoor.harbrooksuite',
  USER_DATA_FOLDER: 'harbrook-suite',
  LOG_FOLDER_LABEL: 'Tessaline',
});
