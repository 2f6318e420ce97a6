import { settings } from '@/client/platform/settings'

/** The company that runs the platform. The legal texts name it, and never the trainer whose brand the page has. */
export const operator = {
  name: settings.OPERATOR_NAME,
  taxId: settings.OPERATOR_TAX_ID,
  office: settings.OPERATOR_ADDRESS,
  postalAddress: settings.OPERATOR_POSTAL_ADDRESS || settings.OPERATOR_ADDRESS,
  email: settings.OPERATOR_EMAIL,
  website: (settings.WEBSITE_URL || location.origin).replace(/\/$/, ''),
}
