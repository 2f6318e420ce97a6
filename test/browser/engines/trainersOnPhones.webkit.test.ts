import { demo } from '../support'
import { compareAs } from './beside'

compareAs(['laura', 'diego'], 390, demo)
