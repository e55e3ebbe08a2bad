interface WheelResult {
  kind: 'zoom' | 'horizontal' | 'vertical' | 'none'
  delta: number
}

type WheelInput = Partial<
  Pick<WheelEvent, 'deltaX' | 'deltaY' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>
>

const NOTHING: WheelResult = { kind: 'none', delta: 0 }

export function classifyWheel(
  { deltaX = 0, deltaY = 0, ctrlKey, metaKey, shiftKey, altKey }: WheelInput,
  { canScrollX = true, canScrollY = true } = {},
): WheelResult {
  if (ctrlKey || metaKey) return { kind: 'zoom', delta: deltaY }
  if (shiftKey) {
    const delta = deltaX || deltaY
    return delta ? { kind: 'horizontal', delta } : NOTHING
  }
  if (Math.abs(deltaX) > Math.abs(deltaY)) return { kind: 'horizontal', delta: deltaX }
  if (!deltaY) return NOTHING
  if (altKey) return { kind: canScrollY ? 'horizontal' : 'vertical', delta: deltaY }
  if (canScrollY) return { kind: 'vertical', delta: deltaY }
  return canScrollX ? { kind: 'horizontal', delta: deltaY } : NOTHING
}
