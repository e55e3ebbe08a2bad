/*
 * Answers the pages' usage requests by passing each one to a single ledger, which is built on the
 * first request and then kept while the process runs. News travels the other way without being
 * asked for: whenever the ledger saves, its fresh summary goes out as usage:changed.
 */
import { join } from 'node:path'
import { handle, notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { createUsageLedger, type UsageLedgerApi } from './ledger'

let ledger: UsageLedgerApi | undefined

/** The one ledger that all windows share. */
function getLedger(): UsageLedgerApi {
  ledger ??= createUsageLedger({
    filePath: join(systemFolder('userData'), 'usage-ledger.json'),
    onChange: (summary) => notifyPages('usage:changed', summary),
  })
  return ledger
}

export function registerUsageHandlers() {
  handle('usage:getSummary', () => getLedger().summary())
  handle('usage:setLimits', (_sender, limits) => getLedger().setLimits({ ...limits }))
  handle('usage:checkFirebase', (_sender, delta) => getLedger().checkFirebase(delta))
  handle('usage:recordFirebase', (_sender, delta) => {
    getLedger().recordFirebase(delta)
    return true
  })
  handle('usage:setStoredBytes', (_sender, bytes) => {
    getLedger().setStoredBytes(bytes)
    return true
  })
}
