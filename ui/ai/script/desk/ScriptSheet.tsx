/*
 * Lays out a storyboard for reading: title and logline, then each scene with its narration lines
 * and, under each line, the shots made for it. Shots are matched to lines by lineId, so one that
 * matches no line of its scene is not shown. ScriptSheet makes the lookup from ids to names and
 * hands it down to lines and shots.
 */
import type { NarrationLine, Scene, Shot, Storyboard } from '@/making/script'
import { inGerman, viewOf } from './words'

/**
 * The shot itself is counted, so three shots on one line each read "eins von 3" and a single one
 * shows no count.
 */
const picturesOfLine = ({ sceneId, lineId }: Shot, scene: Scene) =>
  scene.shots.filter((shot) => shot.lineId === lineId && shot.sceneId === sceneId).length

interface PictureProps {
  shot: Shot
  scene: Scene
  nameOf: (id: string) => string
}

/**
 * A shot without entities reads "Niemand", and every join other than 'cut' reads "weiter".
 */
function Picture({ shot, scene, nameOf }: PictureProps) {
  const { entityIds, continuity, sfx } = shot
  const parts = picturesOfLine(shot, scene)
  return (
    <p className="text-xs text-muted">
      <span className="text-text">{entityIds.map(nameOf).join(', ') || 'Niemand'}</span> · {viewOf(shot)}
      {parts > 1 && ` · eins von ${parts}`} · {continuity.join === 'cut' ? 'Schnitt' : 'weiter'}
      {sfx && ` · Ton: ${sfx}`}
    </p>
  )
}

interface LineProps {
  line: NarrationLine
  scene: Scene
  nameOf: (id: string) => string
}

/**
 * A line of kind 'beat' shows its text alone, without speaker or manner, but still lists its
 * shots.
 */
function Line({ line, scene, nameOf }: LineProps) {
  const { kind, speaker, tone, delivery, text } = line
  // A tone "ruhig" with the delivery ['whispers'] gives "ruhig, flüstert". The tone is not
  // translated, and an empty one is dropped. The result appears only beside a speaker other than
  // 'narrator'.
  const manner = [tone, ...(delivery ?? []).map(inGerman)].filter(Boolean).join(', ')
  return (
    <li className="border-t border-line py-2">
      {kind === 'beat' ? (
        <p className="text-muted italic">{text}</p>
      ) : (
        <p className="max-w-[62ch] leading-relaxed">
          {speaker && speaker !== 'narrator' && (
            <span className="mr-2 font-semibold">
              {nameOf(speaker)}
              {manner && <span className="font-normal text-muted"> ({manner})</span>}
            </span>
          )}
          {text}
        </p>
      )}
      {scene.shots
        .filter(({ lineId }) => lineId === line.id)
        .map((shot) => (
          <Picture key={shot.id} shot={shot} scene={scene} nameOf={nameOf} />
        ))}
    </li>
  )
}

/** A script to be read from top to bottom: the words large, the pictures under them. */
export function ScriptSheet({ storyboard }: { storyboard: Storyboard }) {
  const { title, logline, scenes, entities } = storyboard
  // An id that no entity has is shown as it is.
  const nameOf = (id: string) => entities.find((entity) => entity.id === id)?.name ?? id
  return (
    <article aria-label={title} className="text-sm select-text">
      <h1 className="text-xl font-semibold">{title}</h1>
      <p className="mt-1 mb-6 text-muted">{logline}</p>
      {scenes.map((scene) => (
        <section key={scene.id} className="mb-8">
          <h2 className="mb-2 text-[13px] font-semibold">
            {scene.title}
            {scene.environmentId && (
              <span className="font-normal text-muted"> · {nameOf(scene.environmentId)}</span>
            )}
          </h2>
          <ol>
            {scene.narration.map((line) => (
              <Line key={line.id} line={line} scene={scene} nameOf={nameOf} />
            ))}
          </ol>
        </section>
      ))}
    </article>
  )
}
