/*
 * Ties each library request to the function that does its work, for saved items as well as for the
 * pending texts of runs. A handler takes the user-data folder, passes it on with the arguments of
 * the request and wraps the result with success. Ids, kinds and parts aren't checked here: the
 * functions called throw on a bad one.
 */
import { handleAnswering } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import {
  attachFile,
  deleteItem,
  linkToProject,
  listItems,
  readMeta,
  readPayload,
  renameItem,
  saveItem,
} from './items'
import { deletePending, readPending, savePending } from './pending'

/**
 * A function, so the folder is asked for at each request and not when the module loads.
 */
const userData = () => systemFolder('userData')
const done = <Answer extends object>(answer: Answer) => ({ success: true as const, ...answer })

/** What people keep from their runs, apart from any project. */
export function registerSavedLibraryHandlers() {
  handleAnswering('library:save', async (_, draft) => {
    const item = await saveItem(userData(), draft as Parameters<typeof saveItem>[1])
    // Comes after the item is complete, and a project list that can't be written doesn't undo the
    // save.
    await linkToProject(item)
    return done({ item })
  })
  handleAnswering(
    'library:list',
    async (_, options) => done({ items: await listItems(userData(), options) }),
    {
      items: [],
    },
  )
  handleAnswering('library:get', async (_, id) => done({ item: await readMeta(userData(), id) }))
  // Without options the payload itself is read.
  handleAnswering('library:readPayload', async (_, id, options) =>
    done({ text: await readPayload(userData(), id, options?.which) }),
  )
  handleAnswering('library:rename', async (_, id, name) =>
    done({ item: await renameItem(userData(), id, name) }),
  )
  handleAnswering('library:attachFile', async (_, id, file) =>
    done({ item: await attachFile(userData(), id, file) }),
  )
  handleAnswering('library:delete', async (_, id) => {
    await deleteItem(userData(), id)
    return done({ deleted: true })
  })
  handleAnswering('library:pendingSave', async (_, runId, text, part) => {
    await savePending(userData(), runId, text, part)
    return done({ kept: true })
  })
  handleAnswering('library:pendingRead', async (_, runId, part) =>
    done({ text: await readPending(userData(), runId, part) }),
  )
  // Takes one run id or a list of them. Without a part the whole folder of each run goes.
  handleAnswering('library:pendingDelete', async (_, runIds, part) => {
    await deletePending(userData(), runIds, part)
    return done({ deleted: true })
  })
}
