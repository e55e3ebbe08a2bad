import { useCallback, useEffect, useRef } from 'react'
import type { MediaKind } from '@/common/project'
import { addAIResultToMediaLibrary } from '@/making/generation'
import { currentProject } from '@/making/world/projects'
import type { GenerationResult } from '../types'

const addressesOf = ({ url, tracks = [] }: GenerationResult) =>
  [url, ...tracks.map(({ audioUrl }) => audioUrl)].filter((address) => address.startsWith('blob:'))

/** Takes results into the project, each once however often it is asked for. One that is dropped leaves the memory. */
export function useImport(result: GenerationResult | null) {
  const imports = useRef(new Map<string, Promise<string | null>>())
  useEffect(() => {
    const kept = imports.current
    const project = currentProject.get()
    return () => {
      for (const address of result ? addressesOf(result) : [])
        void Promise.resolve(kept.get(address))
          .catch(() => {})
          .then(() => {
            // Without room on the disk the project plays it from there.
            if (!project?.state().media.some(({ url }) => url === address)) URL.revokeObjectURL(address)
          })
    }
  }, [result])

  return useCallback((address: string, type: MediaKind, name: string): Promise<string | null> => {
    const known = imports.current.get(address)
    if (known) return known
    const project = currentProject.get()
    if (!project) return Promise.resolve(null)
    const work = addAIResultToMediaLibrary(project, address, type, name).then(({ mediaId }) => mediaId)
    imports.current.set(address, work)
    // Another try may find room.
    work.catch(() => imports.current.delete(address))
    return work
  }, [])
}
