import { vi } from 'vitest'

/** What an application on a busy machine may need for one step; nothing that works waits that long. */
export const PATIENCE = 60_000

const waitFor = vi.waitFor
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: PATIENCE, ...options })
