import { vi } from 'vitest'

// A whole application on a busy machine may need longer than the second that vitest waits.
const waitFor = vi.waitFor
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: 20_000, ...options })
