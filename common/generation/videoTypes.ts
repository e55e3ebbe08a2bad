export interface VideoType {
  id: string
  label: string
  /** Shown beside the choice. */
  hint: string
  /** One picture for each line. */
  shotPerLine: boolean
  /** The script has people that a viewer gets to know. */
  cast: boolean
  /** These people talk; nobody narrates. */
  dialogue: boolean
}

const type = (id: string, label: string, hint: string, traits: Partial<VideoType> = {}): VideoType => ({
  shotPerLine: false,
  cast: false,
  dialogue: false,
  ...traits,
  id,
  label,
  hint,
})

export const VIDEO_TYPES: readonly VideoType[] = [
  type('story', 'Geschichte', 'Erzählt eine Handlung mit Figuren, Wendepunkt und Ende.', { cast: true }),
  type('doc', 'Dokumentation', 'Zeigt und belegt einen echten Sachverhalt, mit Erzählerstimme.'),
  type(
    'naturedoc',
    'Naturdoku',
    'Tiere, Pflanzen, Landschaft – mit ruhiger Erzählerstimme, ohne Menschen im Bild.',
  ),
  type('lesson', 'Lernvideo', 'Bringt Schritt für Schritt etwas bei, vom Einfachen zum Schweren.', {
    shotPerLine: true,
  }),
  type('explain', 'Erklärvideo', 'Beantwortet eine Frage in einem Durchgang, ohne Lernaufbau.', {
    shotPerLine: true,
  }),
  type('advert', 'Werbung', 'Stellt ein Produkt vor und endet mit einer Aufforderung.', {
    shotPerLine: true,
  }),
  type('vlog', 'Vlog', 'Persönlich erzählt, aus der Ich-Perspektive.', { cast: true }),
  type('news', 'Nachrichten', 'Meldung zuerst, dann Hintergrund und Einordnung.', { shotPerLine: true }),
  type('travel', 'Reise', 'Führt durch einen Ort, Station für Station.'),
  type('series', 'Serie', 'Eine Szene als Rollenspiel: die Figuren sprechen selbst, ohne Erzähler.', {
    cast: true,
    dialogue: true,
  }),
]

export const DEFAULT_VIDEO_TYPE_ID = 'story'

export const videoTypeById = (id?: string | null): VideoType =>
  VIDEO_TYPES.find((row) => row.id === id) ?? VIDEO_TYPES[0]!
