import { createContext, useContext, useMemo } from 'react'
import { useEditorSelector, useEditorView } from '@/ui/editor/state'

export type ClipFacts = ReturnType<typeof useProvidedClipFacts>

const NO_LOCKS: Record<string, unknown> = {}

const NOTHING: ClipFacts = {
  projectPath: null,
  soloClipId: null,
  soloEditClipId: null,
  playsProxies: false,
  linkedVideos: new Set(),
  linkedAudios: new Set(),
  locks: NO_LOCKS,
}

export const ClipFactsContext = createContext(NOTHING)
export const useClipFacts = () => useContext(ClipFactsContext)

/** What every clip shows of the project around it. Changes seldom, so all clips may follow it. */
export function useProvidedClipFacts() {
  const projectPath = useEditorView((view) => view.currentProjectPath)
  const soloClipId = useEditorSelector((state) => state.soloClipId)
  const soloEditClipId = useEditorSelector((state) => state.soloEditClipId)
  const playsProxies = useEditorSelector((state) => state.proxyMode !== 'full')
  const pairs = useEditorSelector((state) => state.linkedPairs)
  const locks = useEditorSelector((state) => state.clipLocks ?? NO_LOCKS)
  return useMemo(
    () => ({
      projectPath,
      soloClipId,
      soloEditClipId,
      playsProxies,
      linkedVideos: new Set(pairs.map((pair) => pair.videoClipId)),
      linkedAudios: new Set(pairs.map((pair) => pair.audioClipId)),
      locks,
    }),
    [projectPath, soloClipId, soloEditClipId, playsProxies, pairs, locks],
  )
}
