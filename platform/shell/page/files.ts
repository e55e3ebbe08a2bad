import { askShell } from './env'

const paths = new WeakMap<File, string>()
const asked = new Map<number, File[]>()
let lastKey = 0

/** The path on disk of a picked or dropped file; empty for one made in the page. */
export const pathOf = (file: File): string => paths.get(file) ?? ''

/** The host looks at the files themselves, so a page can't claim a path. */
export const takeFiles = (key: number): File[] => asked.get(key) ?? []

async function learnPaths(files: File[]) {
  const unknown = files.filter((file) => !paths.has(file))
  if (unknown.length === 0) return
  const key = ++lastKey
  asked.set(key, unknown)
  try {
    const found = await askShell<string[]>('filePaths', key)
    unknown.forEach((file, i) => {
      paths.set(file, found[i] ?? '')
    })
  } catch (error) {
    console.error('[Shell] the paths of the chosen files are not known:', error)
  } finally {
    asked.delete(key)
  }
}

const resent = new WeakSet<Event>()

/** Holds an event back until the paths are known; its target gets a copy of it then. */
function holdBack(event: Event, files: File[], copy: () => Event) {
  const target = event.target!
  event.stopImmediatePropagation()
  void learnPaths(files).then(() => {
    const again = copy()
    resent.add(again)
    target.dispatchEvent(again)
  })
}

function onChoice(event: Event) {
  const input = event.target
  if (resent.has(event) || !(input instanceof HTMLInputElement) || input.type !== 'file') return
  const files = [...(input.files ?? [])]
  if (files.length === 0) return
  holdBack(event, files, () => new Event(event.type, { bubbles: true, composed: event.composed }))
}

function onDrop(event: DragEvent) {
  const data = event.dataTransfer
  const files = [...(data?.files ?? [])]
  if (resent.has(event) || !data || files.length === 0) return
  event.preventDefault()
  const texts = data.types
    .filter((type) => type !== 'Files')
    .map((type) => [type, data.getData(type)] as const)
  const { dropEffect } = data
  holdBack(event, files, () => {
    const dataTransfer = new DataTransfer()
    for (const file of files) dataTransfer.items.add(file)
    for (const [type, text] of texts) dataTransfer.setData(type, text)
    dataTransfer.dropEffect = dropEffect
    const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
    return new DragEvent('drop', {
      bubbles: true,
      cancelable: true,
      composed: true,
      dataTransfer,
      clientX,
      clientY,
      screenX,
      screenY,
      ctrlKey,
      shiftKey,
      altKey,
      metaKey,
    })
  })
}

export function learnPathsOfChosenFiles() {
  addEventListener('input', onChoice, true)
  addEventListener('change', onChoice, true)
  addEventListener('drop', onDrop, true)
  // Files that nothing on the page takes would replace it.
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  })
}
