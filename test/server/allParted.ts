import { parting } from '@/server/platform/database/documents/history'

// Few tests make a record of years: so each is stored as one.
parting.from = 0
