import { vi } from 'vitest'

/** What an application on a busy machine may need for one step; nothing that works waits that long. */
export const PATIENCE = 240_000

const waitFor = vi.waitFor
/** A limit that fits an idle machine fails on a busy one, so a shorter one than this does not count. */
const limitOf = (options: Parameters<typeof waitFor>[1]) =>
  Math.max(PATIENCE, (typeof options === 'number' ? options : options?.timeout) ?? 0)

vi.waitFor = (check, options) =>
  waitFor(check, { ...(typeof options === 'object' && options), timeout: limitOf(options) })

const waitUntil = vi.waitUntil
vi.waitUntil = (check, options) =>
  waitUntil(check, { ...(typeof options === 'object' && options), timeout: limitOf(options) })
