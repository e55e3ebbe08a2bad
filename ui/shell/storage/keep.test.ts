/*
 * Plays several page starts in a row against one pretend database, to see that `keepStorage`
 * settles which side is behind. `page` builds a fresh `localStorage` from what the browser had on
 * disk, loads the module, makes changes and returns what the storage then holds. `database`
 * outlives these pages, so a test can hand an older snapshot to a later page, as after a crash.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/** What the disk has of the database, and whether it opens. */
const database = vi.hoisted(() => ({ texts: new Map<string, string | null>(), opens: true }))
vi.mock('./texts', () => ({
  openKeptTexts: async () => {
    if (!database.opens) throw new Error('too late')
    return {
      get: async (key: string) => database.texts.get(key),
      all: async () => [...database.texts],
      write: (changes: ReadonlyMap<string, string | null>) => {
        for (const [key, text] of changes) database.texts.set(key, text)
      },
    }
  },
}))

class Texts {
  [key: string]: unknown
  getItem(key: string) {
    return Object.hasOwn(this, key) ? this[key] : null
  }
  setItem(key: string, value: string) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
  clear() {}
}

/** A page that starts with what the browser has written down, and makes some changes. */
async function page(onDisk: object, changes: Record<string, string | null> = {}) {
  // `./keep` takes the methods off `Storage.prototype` when it loads and later replaces them
  // there. So each page needs a new class and a new load, with both stubs in place before the
  // import.
  vi.resetModules()
  vi.stubGlobal('Storage', class extends Texts {})
  vi.stubGlobal('localStorage', Object.assign(new Storage(), onDisk))
  const { keepStorage } = await import('./keep')
  await keepStorage()
  for (const [key, text] of Object.entries(changes))
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  // Changes are written in a microtask; this lets it run before the snapshot is taken.
  await Promise.resolve()
  return { ...localStorage }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.assign(database, { texts: new Map(), opens: true })
})

test('what a day without the database has changed outlives a crash on the day after', async () => {
  const first = await page({}, { chat: 'old', gone: 'x' })
  database.opens = false
  const second = await page(first, { chat: 'long', gone: null })
  database.opens = true
  await page(second, { style: 'mine' })
  // The browser had not written down the last minute.
  expect(await page(second)).toMatchObject({ chat: 'long', style: 'mine' })
  expect(localStorage.getItem('gone')).toBeNull()
})
