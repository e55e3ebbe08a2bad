import { useEffect } from 'react'
import { syncedReducer } from '@/common/editing'
import { withSlashes } from '@/common/media'
import { endingAll } from '@/common/store'
import { type EditorContextValue, useEditor, useEditorView } from '@/ui/editor/state'
import { importSources, openBinId } from './import/importFiles'

/** Enters light copies that the host has made, also for media whose import is undone: it may be done anew. */
export function followLightCopies({ absorb }: Pick<EditorContextValue, 'absorb'>, folder: string) {
  const { proxyAPI } = globalThis.desktopApi!
  const enter = (assetId: string, proxyPath: string | null) =>
    absorb((state) => {
      const payload = {
        assetId,
        proxyPath,
        proxyStatus: proxyPath ? ('ready' as const) : ('failed' as const),
      }
      return syncedReducer(state, { type: 'SET_ASSET_PROXY', payload })
    })
  return endingAll(
    proxyAPI.onCompleted(({ assetUuid, proxyPath, absProxyPath }) => {
      if (!assetUuid || !proxyPath) return
      const path = withSlashes(absProxyPath || `${folder}/${proxyPath}`)
      console.log('[MediaInputPanel] proxy ready for', assetUuid, '→', path)
      // That of a file which the medium had before lay there, too.
      globalThis.zerquillWindow?.noteChange(path)
      enter(assetUuid, path)
    }),
    proxyAPI.onFailed(({ assetUuid, error }) => {
      if (!assetUuid) return
      console.warn('[MediaInputPanel] proxy failed for', assetUuid, error)
      enter(assetUuid, null)
    }),
  )
}

/** What the host tells of proxies and sounds that it makes in the background. */
export function useHostEvents() {
  const editor = useEditor()
  const folder = useEditorView((view) => view.currentProjectPath)
  const { absorb, dispatch } = editor

  useEffect(
    () => (globalThis.desktopApi && folder ? followLightCopies({ absorb }, folder) : undefined),
    [absorb, folder],
  )

  useEffect(
    () =>
      globalThis.desktopApi?.audioAPI.onConformProgress((payload) =>
        dispatch({ type: 'AUDIO_CONFORM_PROGRESS', payload }),
      ),
    [dispatch],
  )
}

let menuTarget: ((paths: string[]) => void) | null = null
let isSubscribed = false

/** The application menu hands over chosen paths; its notice can't be unsubscribed. */
export function useMenuImport() {
  const editor = useEditor()
  useEffect(() => {
    const api = globalThis.desktopApi
    if (!api) return
    const take = async (paths: string[]) => {
      const sources = await Promise.all(
        paths.map(async (path) => {
          const facts = await api.fs.stat(path)
          const name = path.split(/[/\\]/).pop()!
          return { name, type: '', size: facts.success ? facts.size : 0, path }
        }),
      )
      const [first] = await importSources(sources, editor, { binId: openBinId(editor.getState()) })
      if (first) editor.dispatch({ type: 'REVEAL_IN_PROJECT', payload: { mediaId: first.id } })
    }
    menuTarget = (paths) => void take(paths)
    if (!isSubscribed) api.menu.onMediaImport((paths) => menuTarget?.(paths))
    isSubscribed = true
    return () => {
      menuTarget = null
    }
  }, [editor])
}
