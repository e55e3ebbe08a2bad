/*
 * Shows the editor on a project whose path is kept in localStorage. Without a stored path, the
 * effect creates a project and stores its path, and the new state brings up the editor.
 */
import { useEffect, useState } from 'react'
import { desktop } from '@/host/bridge'
import { EditorLayout } from '@/ui/editor/frame'
import { limitPictures } from '@/ui/render/expressions'
import './features'

limitPictures()

interface EditorWindowPageProps {
  name?: string
  projectType?: 'video' | 'graphic'
}

/** The editor window without the home page: it keeps opening the project that it made first. */
export default function EditorWindowPage({
  name = 'Testfilm',
  projectType = 'video',
}: EditorWindowPageProps) {
  // Video and graphic pages keep separate projects, so neither opens the other's.
  const key = `dev_editor_project${projectType === 'graphic' ? '_graphic' : ''}`
  const [path, setPath] = useState(localStorage.getItem(key))
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    // setPath runs the effect again; this keeps it from creating a second project.
    if (path) return
    void desktop()
      .projectAPI.create(name, { projectType })
      .then((answer) => {
        if (!answer.success) return setError(answer.error)
        localStorage.setItem(key, answer.projectPath)
        setPath(answer.projectPath)
      })
  }, [path, key, name, projectType])
  if (error) return <p>{error}</p>
  // With no home page to return to, the word takes the editor's place through the error state.
  return path && <EditorLayout projectPath={path} onBackToDashboard={() => setError('Dashboard')} />
}
