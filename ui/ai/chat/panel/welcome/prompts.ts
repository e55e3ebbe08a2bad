export const EXAMPLE_PROMPTS = [
  {
    icon: 'local_cafe',
    text: 'Ein 30-Sekunden-Clip über Kaffeezubereitung — schnelle Schnitte, Text-Overlays, vertikal für TikTok.',
  },
  {
    icon: 'inventory_2',
    text: 'Produktvorstellung für meine neue Kerzenkollektion. Warme Farben, ruhiges Tempo, 20 Sekunden.',
  },
  {
    icon: 'travel_explore',
    text: 'Reise-Reel aus Lissabon: Sonnenaufgang, Straßenbahn, Pastéis de Nata — Schnitte auf den Beat.',
  },
  {
    icon: 'school',
    text: 'Erkläre in 45 Sekunden, wie Kompostieren funktioniert. Freundlicher Ton, mit Untertiteln.',
  },
] as const

export const GRAPHIC_PROMPTS = [
  {
    icon: 'subtitles',
    text: 'Eine Bauchbinde: Name und Funktion auf einem dunklen Balken, der von links hereinfährt.',
  },
  {
    icon: 'category',
    text: 'Ein Logo aus drei Kreisen, die nacheinander aufspringen und sich zu einem Dreieck ordnen.',
  },
  {
    icon: 'title',
    text: 'Der Titel „Sommer am See“ — die Buchstaben erscheinen einzeln und schweben kurz nach oben.',
  },
  {
    icon: 'timer',
    text: 'Ein Countdown von 3 bis 1 mit einem Ring, der sich bei jeder Zahl schließt.',
  },
] as const

export const PRO_MODE_STEPS = [
  {
    icon: 'compress',
    title: 'Schritt 0 — Videos vorbereiten',
    desc: 'Referenz & Target werden auf 720p H.264 transkodiert (WebCodecs, FFmpeg-Fallback).',
  },
  {
    icon: 'cloud_upload',
    title: 'Schritt 1 — Upload',
    desc: 'Beide Videos an das Qwen-Gateway senden (mit Live-Fortschritt).',
  },
  {
    icon: 'psychology',
    title: 'Schritt 2 — Prompt erweitern',
    desc: 'Der Prompt wird durch das LLM präzisiert (oder übersprungen).',
  },
  {
    icon: 'visibility',
    title: 'Schritt 3 — Referenz analysieren',
    desc: 'Morvel erstellt eine strukturierte Analyse des Referenzvideos.',
  },
  {
    icon: 'video_search',
    title: 'Schritt 4 — Target analysieren',
    desc: 'Morvel erstellt eine Analyse des Zielvideos.',
  },
  {
    icon: 'edit_note',
    title: 'Schritt 5 — Schnittplan',
    desc: 'Ein konkreter Editing-Plan wird aus beiden Analysen generiert.',
  },
  {
    icon: 'movie',
    title: 'Schritt 6 — Render & Download',
    desc: 'DUZ-Agent rendert das finale MP4 und lädt es zurück in den Editor.',
  },
] as const
