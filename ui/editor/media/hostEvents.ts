import { useEffect } from 'react'
import { useEditor } from '@/ui/editor/state'
import { importSources, openBinId } from './import/importFiles'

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
