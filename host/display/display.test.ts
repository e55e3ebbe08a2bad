/*
 * Drives `ExternalDisplay` with a fake shell and a fake main window, so no real screen is needed.
 * `screens` is what the main window reports, and `opened` collects the windows in the order they
 * were opened, with their options and whether they are closed. Both start afresh before each test,
 * and the tests read from them where the picture went.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ShellWindow, WindowOptions } from '@/platform/shell'
import { ExternalDisplay } from './externalDisplay'

/**
 * Ids are positions counted from 1, so display 2 starts at x 1920 and display 3 at x 3200. The
 * main window lies on display 1.
 */
const SCREENS = [
  { width: 1920, height: 1080, x: 0, y: 0, isPrimary: true, isOwn: true },
  { width: 1280, height: 720, x: 1920, y: 0, isPrimary: false, isOwn: false },
  { width: 800, height: 600, x: 3200, y: 0, isPrimary: false, isOwn: false },
]

let opened: { options: WindowOptions; closed: boolean; leave(): void }[]
let screens = SCREENS
const output = () =>
  new ExternalDisplay({
    mainWindow: { evaluate: async <T>() => screens as T },
    shell: {
      async openWindow(options) {
        let tell = () => {}
        const window = {
          options,
          closed: false,
          // Stands for a window that goes away by itself. `close` takes the same path, so the
          // listener hears of both.
          leave() {
            window.closed = true
            tell()
          },
          close: async () => window.leave(),
          on: (_: string, listener: () => void) => {
            tell = listener
            return () => {}
          },
        }
        opened.push(window)
        return window as unknown as ShellWindow
      },
    },
  })
beforeEach(() => {
  opened = []
  screens = SCREENS
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

test('the picture goes to the second screen, and moves to another one in one window', async () => {
  const display = output()
  expect(display.isActive()).toBe(false)
  expect(await display.open()).toEqual({ success: true })
  expect(opened[0]!.options).toMatchObject({ left: 1920, top: 0, width: 1280, height: 720, fullScreen: true })
  await display.open(3)
  expect(opened.map(({ closed, options }) => [closed, options.left])).toEqual([
    [true, 1920],
    [false, 3200],
  ])
  // No call to `close` here: the display has to notice on its own that its window is gone.
  opened[1]!.leave()
  expect(display.isActive()).toBe(false)
  // The queue starts the second call only after the first has its window, so the second closes
  // that one and a single window remains.
  await Promise.all([display.open(), display.open()])
  expect(opened.slice(2).map(({ closed }) => closed)).toEqual([true, false])
})

test('one key leads the picture over all displays beside the own, and away', async () => {
  const display = output()
  const places = []
  // The presses lead from nothing to display 2, to display 3, to no picture, and round to display
  // 2 again.
  for (let press = 0; press < 4; press++) {
    await display.next()
    places.push(display.isActive() ? opened.at(-1)!.options.left : null)
  }
  expect(places).toEqual([1920, 3200, null, 1920])
})

test('a display that is not there closes what was open, and says so', async () => {
  const display = output()
  await display.open(2)
  expect(await display.open(9)).toEqual({ success: false, error: 'Display 9 not found' })
  // The old window is closed before the displays are looked up, so a wrong id still ends the
  // picture.
  expect(display.isActive()).toBe(false)
  screens = SCREENS.slice(0, 1)
  expect(await display.open()).toMatchObject({ error: expect.stringContaining('kein zweiter Bildschirm') })
})

test('whoever edits on the monitor gets the picture on the notebook', async () => {
  // The main window now lies on display 2, so the first display beside it is the primary one at x
  // 0.
  screens = SCREENS.map((screen, at) => ({ ...screen, isOwn: at === 1 }))
  await output().open()
  expect(opened[0]!.options).toMatchObject({ left: 0, width: 1920 })
})
