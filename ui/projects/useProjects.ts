import { useEffect } from 'react'
import { listen } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import * as actions from './actions'
import type { ProjectRenamed } from './companions'
import { changeProjects, loadProjects, projectList } from './list'
import { PROJECT_RENAMED_EVENT } from './names/rename'

const LOOKS_AGAIN_MS = 3000

function onRenamed({ detail }: CustomEvent<ProjectRenamed>) {
  const { projectId, projectPath, name } = detail
  changeProjects(
    (projects) =>
      projects.map((entry) =>
        entry.id === projectId || (entry.path !== null && entry.path === projectPath)
          ? { ...entry, name }
          : entry,
      ),
    { cached: false },
  )
}

const operations = {
  ...actions,
  delete: actions.remove,
  reload: () => loadProjects(),
  /** Like `reload`, unless a load is already under way. */
  refresh: () => loadProjects({ quiet: true }),
}

/** The user's projects, kept in step with the disk. */
export function useProjects() {
  const { projects, loaded, trouble, formerRoot } = useStoreSelector(projectList)
  useEffect(() => {
    void loadProjects()
    const refresh = () => void (document.hidden || operations.refresh())
    return listen(window, { focus: refresh, visibilitychange: refresh, [PROJECT_RENAMED_EVENT]: onRenamed })
  }, [])
  useEffect(() => {
    // A disk that comes back tells nobody.
    const timer = trouble && setInterval(() => void loadProjects({ quiet: true }), LOOKS_AGAIN_MS)
    return () => clearInterval(timer || undefined)
  }, [trouble])
  return { projects, loaded, trouble, formerRoot, ...operations }
}
