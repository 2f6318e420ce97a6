import { inject } from 'vitest'
import { compareAs } from './beside'

compareAs(['visitor', 'marta', 'javier'], 390, inject('address'))
