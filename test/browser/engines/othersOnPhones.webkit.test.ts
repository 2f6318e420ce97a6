import { demo } from '../support'
import { compareAs } from './beside'

compareAs(['visitor', 'marta', 'javier'], 390, demo)
