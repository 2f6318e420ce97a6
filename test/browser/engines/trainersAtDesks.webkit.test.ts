import { inject } from 'vitest'
import { compareAs } from './beside'

compareAs(['laura', 'diego'], 1280, inject('address'))
