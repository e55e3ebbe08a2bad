/*
 * Fetches the section's code when it is first drawn, showing nothing meanwhile.
 */
import { lazy, Suspense } from 'react'

const Section = lazy(async () => ({ default: (await import('./SpaceSection')).SpaceSection }))

export const SpacePlace = () => (
  <Suspense fallback={null}>
    <Section />
  </Suspense>
)
