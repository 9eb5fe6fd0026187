/**
 * What the application is called, and by what name its data is found. The folder and the id stay the same from release
 * to release, whatever the product's name.
 */
export const APP_IDENTITY = Object.freeze({
  NAME: 'harbrook-suite',
  PRODUCT_NAME: 'Tessaline',
  APP_ID: 'com.quillmoor.harbrooksuite',
  USER_DATA_FOLDER: 'harbrook-suite',
  LOG_FOLDER_LABEL: 'Tessaline',
});
