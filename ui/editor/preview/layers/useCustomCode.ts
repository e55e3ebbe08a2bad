import { loadExpressions, useExpressions } from '@/ui/render/expressions'
import { nextAnimationFrame } from '../frames/presented'
import { useLatePicture } from './useLatePicture'

/** For a layer that runs code of the project: draws it again when that can run, and holds frames until then. */
export function useCustomCode(clipId: string, isUsed: boolean): void {
  const isReady = useExpressions(isUsed)
  useLatePicture(clipId, async () => {
    if (!isUsed || isReady) return undefined
    await loadExpressions()
    await nextAnimationFrame()
    return undefined
  })
}
