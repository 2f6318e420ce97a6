import { walkAs } from './walk'

walkAs(['visitor'], [390, 1280])
