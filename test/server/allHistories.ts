import { parting } from '@/server/platform/database/documents/history'

// Gives every record a history column, which otherwise only long ones have: few tests create any of those.
parting.from = 0
