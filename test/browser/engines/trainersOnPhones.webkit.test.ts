import { inject } from 'vitest'
import { compareAs } from './beside'

compareAs(['laura', 'diego'], 390, inject('address'))
