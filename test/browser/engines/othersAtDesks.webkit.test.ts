import { inject } from 'vitest'
import { compareAs } from './beside'

compareAs(['visitor', 'marta', 'javier'], 1280, inject('address'))
