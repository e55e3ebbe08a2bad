import { expect, test, vi } from 'vitest'
import { PreviewErrorBoundary } from './ErrorBoundary'
import { newScopeState, type PreviewScope } from './previewScope'

test('a frame whose layers could not be drawn is no frame of a film until they can', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const scope = newScopeState() as unknown as PreviewScope
  const boundary = new PreviewErrorBoundary({ children: null })
  boundary.context = scope
  boundary.componentDidCatch(new Error('broken layer'), {})
  await expect(scope.late.settle()).rejects.toThrow('broken layer')
  boundary.componentWillUnmount()
  await expect(scope.late.settle()).resolves.toBeUndefined()
})
