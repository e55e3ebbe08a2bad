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

/** A scene of the outline, and which part of the spine it tells. */
export const planned = (
  title: string,
  environment_id: string,
  covers: string,
  told: { beat: string; outcome: string },
) => ({ title, environment_id, covers, ...told })

/** Scenes with one picture for each sentence; `usual` is what most pictures have in common. */
export const scenesOf = (usual: object) => (light: string, shots: readonly object[]) => ({
  light,
  shots: shots.map((shot, i) => ({ ...usual, sentence: i + 1, ...shot })),
})
