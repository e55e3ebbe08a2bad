import { useEffect } from 'react'
import { currentProject } from '@/ui/editor/state'
import { initKeyStatus, setApiKey } from '@/ui/shell/proxy'
import EditorWindowPage from './editor-window.dev'

/** The editor, with what makes media at hand: `generation.generateVideoWithPolling(…)`. */
export default function GenerationPage() {
  useEffect(() => {
    const load = async () => {
      const [generation, cloud, services] = await Promise.all([
        import('@/ui/ai/generation'),
        import('@/ui/ai/generation/cloud'),
        import('@/ui/shell/services'),
        initKeyStatus(),
      ])
      Object.assign(globalThis, { generation, cloud, services, currentProject, setApiKey })
      document.body.dataset.generation = 'ready'
    }
    void load()
  }, [])
  return <EditorWindowPage />
}
