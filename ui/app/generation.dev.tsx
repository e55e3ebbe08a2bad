/*
 * Shows the editor page and, once it is mounted, loads the generation modules and puts them on the
 * global object.
 */
import { useEffect } from 'react'
import { currentProject } from '@/making/world/projects'
import { initKeyStatus, setApiKey } from '@/making/world/proxy'
import EditorWindowPage from './editor-window.dev'

/** The editor, with what makes media at hand: `generation.generateVideoWithPolling(…)`. */
export default function GenerationPage() {
  useEffect(() => {
    const load = async () => {
      const [generation, services] = await Promise.all([
        import('@/making/generation'),
        import('@/making/world/services'),
        initKeyStatus(),
      ])
      // The cloud part is loaded only after the key status has settled.
      const cloud = await generation.loadCloud()
      Object.assign(globalThis, { generation, cloud, services, currentProject, setApiKey })
      // Set last, so whoever waits for this mark finds the globals in place.
      document.body.dataset.generation = 'ready'
    }
    void load()
  }, [])
  return <EditorWindowPage />
}
