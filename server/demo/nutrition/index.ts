import { records } from '../records'
import foods from './foods'
import plans from './plans'
import recipes from './recipes'

export default records(async (studio) => {
  await foods(studio)
  await recipes(studio)
  await plans(studio)
})
