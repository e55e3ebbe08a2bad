import { expect, test, vi } from 'vitest'
import type { Session } from './devtools'
import { OwnWindow } from './window'

const display = { left: 0, top: 0, width: 1366, height: 690 }

test.each([
  ['put into the right half of a screen', { left: 683, top: 0 }, 1100, { left: 266, top: 0 }],
  ['with room on its right', { left: 40, top: 30 }, 1100, { left: 40, top: 30 }],
  ['wider than its screen', { left: 683, top: 0 }, 1400, { left: 0, top: 0 }],
])('a window that grows while it is %s stays on the screen', async (_, bounds, width, place) => {
  const send = vi.fn(async () => ({ windowId: 1, bounds }))
  const window = new OwnWindow('one', {} as never)
  window.session = { evaluate: async () => display, send } as unknown as Session
  await window.resize(width, 600)
  expect(send).toHaveBeenLastCalledWith('Browser.setWindowBounds', {
    windowId: 1,
    bounds: { ...place, width, height: 600 },
  })
})
