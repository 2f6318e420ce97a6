import { demo } from '../support'
import { compareAs } from './beside'

compareAs(['laura', 'diego'], 1280, demo)
