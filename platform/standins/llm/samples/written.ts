const entity =
  (kind: string) => (id: string, name: string, more: { descriptor: string; [field: string]: unknown }) => ({
    id,
    kind,
    name,
    ...more,
  })

export const character = entity('character')
export const object = entity('object')
export const environment = entity('environment')

/** Scenes with one picture for each sentence; `usual` is what most pictures have in common. */
export const scenesOf = (usual: object) => (light: string, shots: readonly object[]) => ({
  light,
  shots: shots.map((shot, i) => ({ ...usual, sentence: i + 1, ...shot })),
})
