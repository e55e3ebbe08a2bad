import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { type FontLibraryEntry, type FontWeight, primaryFontFamily } from '@/common/fonts'
import { type FaceOptions, loadedFamilies, loadFontFamily, missingFontWeights } from './loading'
import { snapFontWeights } from './weights'

/** A pointer that only crosses a row of a picker loads nothing. */
const REST_MS = 150

interface WantedFont {
  name: string
  weights?: readonly FontWeight[]
}

const isMissing = ({ name, weights = [400] }: WantedFont, italic = false) => {
  const family = primaryFontFamily(name)
  return missingFontWeights(family, snapFontWeights(family, weights), italic).length > 0
}

export function useFontLoader() {
  const [loadedFonts, setLoaded] = useState<ReadonlySet<string>>(() => new Set(loadedFamilies()))
  const [loadingFonts, setLoading] = useState<ReadonlySet<string>>(new Set())
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)

  const load = useCallback(async (fonts: readonly WantedFont[], options?: FaceOptions) => {
    const missing = fonts.filter((font) => isMissing(font, options?.italic))
    if (missing.length === 0) return
    const names = missing.map(({ name }) => name)
    setLoading((current) => new Set([...current, ...names]))
    await Promise.all(missing.map(({ name, weights }) => loadFontFamily(name, weights, options)))
    setLoading((current) => new Set([...current].filter((name) => !names.includes(name))))
    setLoaded((current) => new Set([...current, ...names]))
  }, [])

  const cancelPreload = useCallback(() => clearTimeout(resting.current), [])
  useEffect(() => cancelPreload, [cancelPreload])

  const actions = useMemo(
    () => ({
      loadFont: (name: string, weights?: readonly FontWeight[], options?: FaceOptions) =>
        load([{ name, weights }], options),
      loadFonts: (fonts: readonly WantedFont[]) => load(fonts),
      loadInitialFonts: (entries: readonly FontLibraryEntry[]) => load(entries),
      preloadFont(name: string, weights?: readonly FontWeight[]) {
        if (!isMissing({ name, weights })) return
        clearTimeout(resting.current)
        resting.current = setTimeout(() => void load([{ name, weights }]), REST_MS)
      },
      cancelPreload,
      isFontLoaded: (name: string) => loadedFamilies().includes(primaryFontFamily(name)),
    }),
    [load, cancelPreload],
  )
  return {
    ...actions,
    loadedFonts,
    loadingFonts,
    isFontLoading: (name: string) => loadingFonts.has(name),
  }
}
