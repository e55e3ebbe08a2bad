import { useEffect, useMemo } from 'react'
import { useStoreSelector } from '@/ui/shell/store'
import { followBackendProjects } from './follow'
import { placeholderOf } from './placeholders'
import { backendProjects } from './store'

/** Projects that the editing backend made and nobody has imported yet, as entries of the home page. */
export function useAiProjectImport() {
  useEffect(followBackendProjects, [])
  const known = useStoreSelector(backendProjects)
  return useMemo(() => known.projects.map((project) => placeholderOf(project, known)), [known])
}
