import { useEffectEvent, useLayoutEffect } from 'react'
import { animationFrames, nextAnimationFrame } from '../frames/presented'
import type { PreviewScope } from './previewScope'
import type { PreviewPanelProps } from './props'

declare global {
  /** Pictures that an export missed; the host reads it after the capture. */
  var __exportStaleFrames: number | undefined
}

/** Hands out the barrier that steps an export from whole frame to whole frame. */
export function useExportApi(register: PreviewPanelProps['registerExportApi'], scope: PreviewScope) {
  const scopeNow = useEffectEvent(() => scope)
  useLayoutEffect(() => {
    register?.({
      async settle({ untilShown = true, without } = {}) {
        try {
          await Promise.all([
            scopeNow().late.settle(without),
            ...[...scopeNow().elements.graphicHandles.values()].map((graphic) => graphic.settle()),
          ])
          while (scopeNow().elements.waiting.size > 0) await nextAnimationFrame()
        } catch (error) {
          globalThis.__exportStaleFrames = (globalThis.__exportStaleFrames ?? 0) + 1
          throw error
        }
        if (untilShown) await animationFrames(2)
      },
      undrawnEffects: () => [...scopeNow().undrawnEffects],
      invalidateGraphics() {
        for (const graphic of scopeNow().elements.graphicHandles.values()) graphic.invalidate()
      },
    })
  }, [register])
}
