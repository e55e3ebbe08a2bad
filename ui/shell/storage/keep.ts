import { mayFail } from '@/common/basics'
import { type KeptTexts, openKeptTexts } from './texts'

/** Counts up with each change, in both storages: the one that is behind has missed something. */
const STAMP = 'zq_storage_stamp'

const { setItem, removeItem, clear } = Storage.prototype
const stampHere = () => Number(localStorage.getItem(STAMP)) || 0

/** Later than all before, whatever the clock says. */
const nextStamp = () => Math.max(Date.now(), stampHere() + 1)

async function bringBack(texts: KeptTexts) {
  for (const [key, text] of await texts.all())
    if (text === null) removeItem.call(localStorage, key)
    else setItem.call(localStorage, key, text)
}

/** It knows nothing yet, or did not open the last time. */
async function catchUp(texts: KeptTexts) {
  const before = (await texts.all()).map(([key]) => [key, null] as const)
  texts.write(new Map<string, string | null>([...before, ...Object.entries(localStorage)]))
}

/** Writes down every change of the page's storage, those of one moment together. */
function follow(texts: KeptTexts) {
  let changes: Map<string, string | null> | null = null
  const note = (key: string, text: string | null) => {
    if (!changes) {
      changes = new Map()
      queueMicrotask(() => {
        const stamp = String(nextStamp())
        setItem.call(localStorage, STAMP, stamp)
        texts.write(changes!.set(STAMP, stamp))
        changes = null
      })
    }
    changes.set(key, text)
  }
  Storage.prototype.setItem = function (key, value) {
    setItem.call(this, key, value)
    if (this === localStorage) note(String(key), String(value))
  }
  Storage.prototype.removeItem = function (key) {
    removeItem.call(this, key)
    if (this === localStorage) note(String(key), null)
  }
  Storage.prototype.clear = function () {
    const keys = this === localStorage ? Object.keys(localStorage) : []
    clear.call(this)
    for (const key of keys) note(key, null)
  }
}

/**
 * Keeps what people make outside of a project: settings, styles, layouts, chats. Browsers write `localStorage` down up to
 * a minute late, and whatever ends them before takes that minute along. To be called before anything reads it.
 */
export async function keepStorage(): Promise<void> {
  await mayFail('[storage] changes of the last minute would not outlive a crash:', async () => {
    const texts = await openKeptTexts('zq-kept-storage').catch((error) => {
      // It lacks what is changed until the next start.
      setItem.call(localStorage, STAMP, String(nextStamp()))
      throw error
    })
    const stamp = Number(await texts.get(STAMP)) || 0
    if (stamp > stampHere()) await bringBack(texts)
    else if (!stamp || stamp < stampHere()) await catchUp(texts)
    follow(texts)
  })
}
