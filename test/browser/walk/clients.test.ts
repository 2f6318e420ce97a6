import { walkAs } from './walk'

walkAs(['marta', 'javier'], [390, 1280])
