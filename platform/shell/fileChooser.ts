/*
 * Connects files between pages and the application through the browser's protocol. For a pressed
 * file field it reads what the field accepts, asks with openFile and puts the chosen paths into
 * the field, or tells it of the cancellation. In the other direction it finds out the disk paths
 * of file objects that a page already holds.
 */
import type Protocol from 'devtools-protocol'
import type { Session } from './devtools'
import type { Dialogs } from './dialogs'
import { filtersOfField } from './fileDialogs'
import type { OwnWindow } from './window'

/**
 * Windows whose field is being answered; held weakly, so an entry does not keep a window in
 * memory.
 */
const choosing = new WeakSet<object>()

/** Answers a file field of a page with our own dialog; a second press before it is there opens no second one. */
export async function chooseForField(
  window: OwnWindow,
  event: Protocol.Page.FileChooserOpenedEvent,
  dialogs: Dialogs,
) {
  if (choosing.has(window)) return
  // Set before the first await, so that a second press in the same moment already finds it;
  // finally clears it even if choosing fails.
  choosing.add(window)
  try {
    await choose(window, event, dialogs)
  } finally {
    choosing.delete(window)
  }
}

async function choose(
  window: OwnWindow,
  { backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent,
  dialogs: Dialogs,
) {
  if (!backendNodeId) return
  const { session } = window
  const { object } = await session.send('DOM.resolveNode', { backendNodeId })
  // Runs with the field as this, since its properties can be read only inside the page.
  const { result } = await session.send('Runtime.callFunctionOn', {
    objectId: object.objectId,
    functionDeclaration: 'function () { return { accept: this.accept, folder: this.webkitdirectory } }',
    returnByValue: true,
  })
  const { accept, folder } = result.value as { accept: string; folder: boolean }
  // A field for folders gets no filters and a single choice, even in the mode selectMultiple.
  const files = await dialogs.openFile(window, {
    filters: folder ? undefined : filtersOfField(accept),
    properties: [
      folder ? 'openDirectory' : 'openFile',
      ...(mode === 'selectMultiple' && !folder ? (['multiSelections'] as const) : []),
    ],
  })
  if (files.length > 0) await session.send('DOM.setFileInputFiles', { files, backendNodeId })
  else {
    // A browser's own dialog fires this event when dismissed; ours has to do it for pages that
    // wait for it.
    await session.trySend('Runtime.callFunctionOn', {
      objectId: object.objectId,
      functionDeclaration: "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })) }",
    })
  }
}

/** The paths of file objects that the page holds ready under a key; the browser tells them, not the page. */
export async function pathsOfFiles(session: Session, key: number): Promise<string[]> {
  // Groups the handles of this one call, so that they can be released together at the end.
  const objectGroup = `files-${key}`
  const { result } = await session.send('Runtime.evaluate', {
    expression: `zerquillWindow.takeFiles(${key})`,
    objectGroup,
  })
  if (!result.objectId) return []
  const { result: properties } = await session.send('Runtime.getProperties', {
    objectId: result.objectId,
    ownProperties: true,
  })
  // Own properties also include length; only numbered entries that are objects can be files.
  const files = properties.filter(({ name, value }) => /^\d+$/.test(name) && value?.objectId)
  // The order is kept, and a file without a path gives an empty string, so each result still
  // matches its file: one from disk and one from memory give ['/a.mp4', ''].
  const paths = await Promise.all(
    files.map(({ value }) =>
      session.send('DOM.getFileInfo', { objectId: value!.objectId! }).then(
        ({ path }) => path,
        () => '', // made in the page's memory
      ),
    ),
  )
  // Only after the paths are read, as the handles are void from here on; until then they keep the
  // files alive in the page.
  void session.trySend('Runtime.releaseObjectGroup', { objectGroup })
  return paths
}
