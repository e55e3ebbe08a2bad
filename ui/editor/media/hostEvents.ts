import { useEffect } from 'react'
import { withSlashes } from '@/common/media'
import { useEditor, useEditorView } from '@/ui/editor/state'
import { importSources, openBinId } from './import/importFiles'

/** What the host tells of proxies and sounds that it makes in the background. */
export function useHostEvents() {
  const editor = useEditor()
  const folder = useEditorView((view) => view.currentProjectPath)
  const { dispatch } = editor

  useEffect(() => {
    const api = globalThis.desktopApi
    if (!api || !folder) return
    const ends = [
      api.proxyAPI.onCompleted(({ assetUuid, proxyPath, absProxyPath }) => {
        if (!assetUuid || !proxyPath) return
        const path = withSlashes(absProxyPath || `${folder}/${proxyPath}`)
        console.log('[MediaInputPanel] proxy ready for', assetUuid, '→', path)
        dispatch({
          type: 'SET_ASSET_PROXY',
          payload: { assetId: assetUuid, proxyPath: path, proxyStatus: 'ready' },
        })
      }),
      api.proxyAPI.onFailed(({ assetUuid, error }) => {
        if (!assetUuid) return
        console.warn('[MediaInputPanel] proxy failed for', assetUuid, error)
        dispatch({
          type: 'SET_ASSET_PROXY',
          payload: { assetId: assetUuid, proxyPath: null, proxyStatus: 'failed' },
        })
      }),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [dispatch, folder])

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
