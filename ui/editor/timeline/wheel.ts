type WheelKind = 'zoom' | 'horizontal' | 'vertical' | 'none'

interface WheelResult {
  kind: WheelKind
  delta: number
}

type WheelInput = Partial<
  Pick<WheelEvent, 'deltaX' | 'deltaY' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>
>

const NOTHING: WheelResult = { kind: 'none', delta: 0 }

export function classifyWheel({
  deltaX = 0,
  deltaY = 0,
  ctrlKey,
  metaKey,
  shiftKey,
  altKey,
}: WheelInput): WheelResult {
  if (ctrlKey || metaKey) return { kind: 'zoom', delta: deltaY }
  if (shiftKey) {
    const delta = deltaX || deltaY
    return delta ? { kind: 'horizontal', delta } : NOTHING
  }
  if (Math.abs(deltaX) > Math.abs(deltaY)) return { kind: 'horizontal', delta: deltaX }
  if (!deltaY) return NOTHING
  return { kind: altKey ? 'horizontal' : 'vertical', delta: deltaY }
}
