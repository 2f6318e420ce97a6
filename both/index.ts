import { agendaBodies } from './agenda'
import { clientBodies } from './clients'
import { evolutionBodies } from './evolution'
import { libraryBodies } from './library'
import { messageBodies } from './messages'
import { ownRecordBodies } from './ownRecord'
import { productBodies } from './products'
import { voucherBodies } from './vouchers'

/** The bodies that run on the server and at once on the page, by the name of their method. */
export const bodies = {
  ...messageBodies,
  ...evolutionBodies,
  ...libraryBodies,
  ...productBodies,
  ...clientBodies,
  ...voucherBodies,
  ...agendaBodies,
  ...ownRecordBodies,
}
