import { useEffect, useState } from 'react'
import { desktop } from '@/host/bridge'
import { EditorLayout } from '@/ui/editor/frame'
import './features'

const KEY = 'dev_editor_project'

/** The editor window without the home page: it keeps opening the project that it made first. */
export default function EditorWindowPage() {
  const [path, setPath] = useState(localStorage.getItem(KEY))
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    if (path) return
    void desktop()
      .projectAPI.create('Testfilm')
      .then((answer) => {
        if (!answer.success) return setError(answer.error)
        localStorage.setItem(KEY, answer.projectPath)
        setPath(answer.projectPath)
      })
  }, [path])
  if (error) return <p>{error}</p>
  return path && <EditorLayout projectPath={path} onBackToDashboard={() => setError('Dashboard')} />
}
