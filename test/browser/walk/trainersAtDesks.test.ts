import { walkAs } from './walk'

walkAs(['laura', 'diego'], [1280])
