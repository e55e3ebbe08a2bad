import { useEffect } from 'react'
import { currentProject } from '@/ui/editor/state'
import { initKeyStatus, setApiKey } from '@/ui/shell/proxy'
import EditorWindowPage from './editor-window.dev'

/** The editor, with what makes media at hand: `generation.generateVideoWithPolling(…)`. */
export default function GenerationPage() {
  useEffect(() => {
    const load = async () => {
      const [generation, services] = await Promise.all([
        import('@/making/generation'),
        import('@/ui/shell/services'),
        initKeyStatus(),
      ])
      const cloud = await generation.loadCloud()
      Object.assign(globalThis, { generation, cloud, services, currentProject, setApiKey })
      document.body.dataset.generation = 'ready'
    }
    void load()
  }, [])
  return <EditorWindowPage />
}
