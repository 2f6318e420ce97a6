import { demo } from '../support'
import { compareAs } from './beside'

compareAs(['visitor', 'marta', 'javier'], 1280, demo)
