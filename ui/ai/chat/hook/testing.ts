import type { Reading, Situation } from '@/making/chat/reading'

type Group = readonly [
  place: Situation['place'],
  /** What a language model reads in these messages there. */
  want: Reading['want'],
  begins: 'film' | 'assistant',
  messages: string,
]

/** For tests: what people write with "KI-Videos" on, parted by lines and strokes. */
export const SENTENCES: readonly Group[] = [
  [
    'film',
    'edit',
    'assistant',
    `
Die Musik leiser | Die Musik leiser bitte | Mach die Musik leiser | Kannst du die Musik leiser machen?
Die Musik soll unter der Stimme leiser sein | Andere Musik bitte | Der Titel soll größer sein
Mach den Titel größer | Danach mach den Titel größer | Kannst du den Titel größer machen? | Untertitel weg
Untertitel dazu | Kannst du danach Untertitel hinzufügen? | Mehr Kontrast | Rückgängig
Exportiere das als MP4 | Importiere meine Videos | Füge eine neue Videospur hinzu | Add a new video track
Füge noch einen Clip am Ende ein | Mach noch einen Schnitt bei 12 Sekunden | Mach hier noch einen Schnitt
Mach das Video kürzer | Kürze den zweiten Strand vorne um 1,2 Sekunden
Schreib am Anfang „Unser Urlaub“ in Weiß | Mach die Musik unter der Stimme leiser
Leg ein Video über den Titel | Leg ein Bild über den Titel | Lösche die anderen Clips
Clip 3 sieht zu dunkel aus, mach ihn heller | Schneide Clip 2 neu bei 4 Sekunden
Setz das Bild 2 an den Anfang | Mach einen Titel über den Strand | Benenne Clip 2 neu
Zeig mir Clip 3 noch mal | Der Untertitel in Clip 2 ist falsch geschrieben
Weiter mit dem Titel: mach ihn rot | Mach daraus einen kurzen Clip für TikTok
Mach einen Clip für TikTok daraus | Mach ein Video mit einer anderen Stimme
Generiere einen Clip mit einem Hund und setz ihn ans Ende
Erzeuge ein Video von einem Hund. Füge es nach Clip 2 ein | Übersetze die Untertitel ins Englische
Lade es auf YouTube hoch | Mach Clip 2 noch mal lauter | Clip 2 sieht komisch aus, lösch ihn
Fix clip 2's volume | Clip 2 ist seltsam lang | Der Schnitt nach Clip 2 sieht komisch aus | Video zu dunkel
Video: Ton leiser | Video für Instagram exportieren | Clip 2 sieht toll aus!
Clip 2 sieht gar nicht komisch aus | Ich möchte mein Urlaubsvideo schneiden
Heute möchte ich ein Video von meiner Hochzeit schneiden
Kannst du mir ein Video von meinem Urlaub schneiden? | Ich möchte ein Video für Instagram bearbeiten
Ich möchte ein Video von meinem Handy importieren
Ich habe Videos vom Urlaub und möchte daraus einen Film machen | Mach mir einen Film aus meinen Urlaubsfotos
I want to edit a video of my holiday | Erzeuge einen Clip mit einem Hund nach Szene 3
Film über Wale exportieren | Video über Wale bitte kürzer | Mach den zweiten Clip noch mal kürzer
Mach den letzten Clip schneller | Mach die nächste Folge kürzer | Folge 2: Musik leiser
Ein Video über unseren Urlaub schneiden | Ein Video zum Geburtstag schneiden
Ich will mein Video mit Untertiteln | Mein Urlaubsvideo mit Untertiteln
Ich möchte meine Videos untertiteln | Füg am Ende ein Logo ein | Lösch den letzten Clip
Schneide die Pausen raus | Teile den Clip bei 3 Sekunden | Stell die Lautstärke auf 50 % | Szene 3 raus
Verschieb den Titel nach oben | Ein Video über die Hochzeit habe ich schon, jetzt brauche ich Untertitel
Mach einen Trailer für den Film | Mach ein Reel für Instagram bitte
Mach ein Reel für Instagram, 15 Sekunden | Mach ein kurzes Video für TikTok mit den Highlights
Mach ein Video für YouTube und eins für TikTok | Ich brauche ein Video für meine Webseite
Ich will ein Video mit Untertiteln auf Englisch | Werbung für unser Café: Adresse ist falsch
Mach ein Video mit Musik | Ein Film mit schöner Musik und Untertiteln bitte
Mach einen 10-Sekunden-Clip mit den besten Stellen | Ich möchte einen Clip für den Anfang
Ich brauche noch einen Clip von einem Hund für den Schluss | Mach noch einen Clip mit einem Hund am Ende
Trailer zu lang | Das Ende ist zu lang | Am Anfang fehlt ein Titel | Das Video ruckelt an manchen Stellen
Dreh das Video um 90 Grad | Mach ein Standbild vom letzten Clip | Erstelle ein Thumbnail für das Video
Mach einen Trailer zum Film | Mach ein Reel für Instagram | Video: Ende abschneiden | Film: Name falsch
Clip: Hund raus | Mach ein Video ohne die Szene mit dem Auto
Ich möchte ein Video, in dem die Musik leiser ist | ich will einen film von max 15 sekunden
Mach ein Video für WhatsApp unter 16 MB | In Clip 3 ist der Name falsch, er heißt Müller
Clip 3 ist falsch geschnitten | Mach Clip 1 noch mal ans Ende`,
  ],
  [
    'film',
    'talk',
    'assistant',
    `
Clip 2 ist nicht falsch | Clip 2 nicht neu machen! | Mach Clip 2 bitte nicht neu | Mach kein neues Video
Bitte noch nichts machen | Wie lang ist der Film? | Was kostet das? | Wo sehe ich, was ich gemacht habe?
Ist Clip 2 neu? | Danke, sehr schön! | 👍 | Guten Morgen | Hallo, wie geht's? | Ich brauche Hilfe
was kostet ein film | Warte mit dem Video über Wale | Ein Video über Wale? | Ach nein, doch kein Video
Lass das mit dem Video über Wale | Merci ! | Nochmal bitte | Der Film ist toll geworden | Die nächste Folge?
Ein Video für Oma ist schon fertig | Danke, ein tolles Video über Wale! | Ein schöner Film über Wale, danke
Warum haben Zebras Streifen? | Ist der Film schon fertig? | Wo finde ich die fertigen Videos?
Warum dauert das so lange? | Kannst du auch schneiden? | Clip 2 sieht toll aus! | Super gemacht, gefällt mir
Bitte kein neues Video | Das gefällt mir nicht | Noch nicht anfangen | Hallo | Der Anfang gefällt mir nicht
Ich finde das Intro langweilig | Wie findest du den Anfang | Tolle Musik
Schön! Das Ende gefällt mir aber nicht. | Warum ist der Anfang schwarz? | Danke für das Video über Wale
Mach Clip 3 erst neu wenn ich es sage | Zeig mir wie das geht | Das wars`,
  ],
  [
    'film',
    'clip',
    'assistant',
    `
Mach Clip 3 neu: der Hund soll braun sein | Mach Clip 2 neu: der Dampf soll größer sein
Clip 2 bitte noch mal | Mach Clip 1 und 2 neu | Mach den zweiten Clip neu: mehr Dampf | Mach den 2. Clip neu
Der letzte Clip gefällt mir nicht, mach ihn neu | Clip 2 gefällt mir nicht, mach ihn neu
Kannst du Szene 4 neu machen? | In Szene 2 stimmt nicht, dass sie lacht | Clip 1 sieht komisch aus`,
  ],
  [
    'film',
    'film',
    'film',
    `
Kannst du für meine Oma ein Video über Wölfe machen? | Kannst du bitte eine Werbung für mein Café machen?
Schreib eine Geschichte über einen Hasen | Mach mir ein kurzes Video über Wale
Mach noch ein Video über Delfine | Ein Film über Möwen | Mach ein Video über mein Handy
Mach ein Reel für Instagram über Möwen, 15 Sekunden
Ich brauche ein Video für meine Webseite, wir sind eine Zahnarztpraxis | Mach ein Video über Musik
mach n video über bienen | Kannst du mir noch ein Video über Bienen erstellen bitte
Mach ein Video mit einer Katze und Musik | Doch lieber ein Video über Katzen
Ein Film mit mehr Humor über Möwen
Mach einen Film über einen Schmied, der Gold findet und daraus einen Ring macht
Mach ein Reel mit einem Fuchs für Instagram | Ein Video über die Legende von Troja
Erstelle einen Werbespot für meine Bäckerei
Kannst du einen Film von einem Fuchs im Schnee machen? Mach einen kurzen Film über ihn
Könntest du mir bitte einen Film von einem Fuchs im Schnee machen? | Dreh mir eine kleine Doku über Vulkane
Ich möchte ein Video über Wale machen | Mach mir ein Video über Leute, die Fotos bearbeiten
Ich möchte ein Video über Leute, die Haare schneiden | Super, und jetzt ein Film über Elefanten
Danke! Mach jetzt einen schönen Film über Elefanten! | Ein schönes Video über meine Oma
Ein Video über Wale mit Untertiteln | Ich möchte ein Video über Wale mit deutschen Untertiteln
Ein Video über Rosen schneiden | Danke! Noch ein schönes Video über Berlin bitte!
Wenn der fertig ist, mach einen Film über Hunde | Mach mir einen Film über die 2 besten Clips der Welt
Ein 30-Sekunden-Clip über Kaffeezubereitung — schnelle Schnitte, vertikal
Werbung für Rossi Chiliöl: macht langweilige Nudeln gut | Vlog: Lea sucht das beste Franzbrötchen in Hamburg
Kannst du einen Film von einem Fuchs im Schnee machen? | Ich möchte ein Video über den Herbst`,
  ],
  [
    'film',
    'episode',
    'film',
    `
Mach die nächste Folge | Noch eine Folge, in der Anna heiratet | Folge 2 bitte
Kannst du mir die nächste Folge machen? | Episode 2: Der Wal kommt zurück`,
  ],
  [
    'cut',
    'cut',
    'assistant',
    `
Mach noch einen Clip mit Delfinen dazu | Mach noch einen Schnitt mit anderen Szenen
Mach ein neues Video daraus, diesmal lustig | Schneide das Ganze neu, aber ruhiger
Mach bitte noch ein Video | Ich hätte gern mehr Szenen mit dem Hund`,
  ],
  [
    'cut',
    'talk',
    'assistant',
    `
Wo ist das neue Projekt | Das neue Video ist super`,
  ],
  [
    'cut',
    'edit',
    'assistant',
    `
Im neuen Projekt fehlt der Ton | andere Szenen sind auch zu dunkel`,
  ],
  [
    'clips',
    'edit',
    'assistant',
    `
Fröhlichere Musik | Ton fehlt | Auf 15 Sekunden kürzen | Hochformat bitte | Mach ein Video mit Musik
Ich möchte einen Clip für den Anfang | turn down the music | Baisse la musique | Сделай музыку тише
Plus court s'il te plaît | Coupe les pauses | slow it down | Zeitlupe | Speichern | Rauschen entfernen
Die Gesichter verpixeln | Der Himmel blauer | Auf den Beat schneiden | Ein Logo unten rechts
Ein blauer Hintergrund | Der Untertitel bei 5 Sekunden heißt „Guten Tag“ | wie bekomme ich den ton lauter
Reel aus den besten Momenten | Ein Highlight-Video | Die langweiligen Stellen raus
Alle Pausen weg. Rauschen entfernen. Musik dazu. | Jede Aufnahme soll höchstens drei Sekunden lang sein
Such die lustigsten Momente heraus und reihe sie aneinander | Mach ein Musikvideo aus den Aufnahmen
Das Meer rauscht zu laut | Das Licht flackert | der hund bellt die ganze zeit`,
  ],
  [
    'clips',
    'talk',
    'assistant',
    `
Wer spricht da? | Was bedeutet LUFS?`,
  ],
  [
    'clips',
    'film',
    'film',
    `
Ein Fuchs im Schnee | Die Geschichte des Fahrrads | Wie Bienen Honig machen
Lea geht in den Wald. Dort trifft sie einen Fuchs. Am Abend sind sie Freunde.
Szene 1: Ein Fuchs im Wald. Szene 2: Er findet einen Ball.`,
  ],
  [
    'empty',
    'film',
    'film',
    `
Zwei Schwestern erben eine Bäckerei | A girl who lives in a lighthouse wants to see a comet
Erkläre in 45 Sekunden, wie Kompostieren funktioniert. Freundlicher Ton, mit Untertiteln.
Warum haben Zebras Streifen? | Stell dir vor, es gäbe zwei Monde | Legenden der Antike | Ein neuer Anfang
Ein Junge will Filme schneiden | Ein Schmied findet Gold und macht daraus einen Ring
Szene 1: Ein Fuchs im Wald. Szene 2: Er findet einen Ball.
Ein Fuchs sucht Freunde. Die Musik soll am Ende leiser werden.
Zwei Schwestern erben eine Bäckerei. Keine Musik.
Erkläre Photosynthese in 30 Sekunden. Nicht zu schnell sprechen. | Der Mann ohne Schatten
Warum man nicht schlafen kann
Produktvorstellung für meine neue Kerzenkollektion. Warme Farben, ruhiges Tempo, 20 Sekunden.
Reise-Reel aus Lissabon: Sonnenaufgang, Straßenbahn, Pastéis de Nata — Schnitte auf den Beat.
Der Herbst in den Bergen | Die drei kleinen Schweinchen bauen ein Haus | Es war einmal ein König
Rom an einem Tag | Ein Fuchs im Schnee | Die Geschichte des Fahrrads | Wie Bienen Honig machen
Lea geht in den Wald. Dort trifft sie einen Fuchs. Am Abend sind sie Freunde.`,
  ],
  [
    'empty',
    'talk',
    'assistant',
    `
hallo zusammen | moment | welche stimmen gibt es | nur den text bitte noch kein film`,
  ],
  [
    'stopped',
    'reorder',
    'assistant',
    `
Auf Englisch bitte | Lieber nur 30 Sekunden | Zwei Minuten lang | Doch lieber im Hochformat
Anna soll rote Haare haben | Lieber eine Katze statt eines Hundes | Eine Männerstimme bitte
Ein günstigeres Modell bitte | Ein Film auf Englisch bitte | Ich möchte ein Video mit einer Männerstimme
Das Gleiche auf Englisch | Eine Frau als Erzählerin | Die Katze schwarz | Ein Hund wäre besser
Eine andere Geschichte bitte | Erzähl es lustiger | Der Hund heißt Bello`,
  ],
  [
    'stopped',
    'talk',
    'assistant',
    `
Warum so teuer? | Was ist passiert? | Was ist Jamendo? | Was bedeutet der Fehler? | Was ist ein Vulkan?
warum hat das nicht geklappt | was kostet das`,
  ],
  [
    'stopped',
    'film',
    'film',
    `
Erzähl die Geschichte von Noah | Ein Hund im Schnee, der einen Ball sucht | Wie Bienen Honig machen
Doch lieber ein Video über Delfine | Ein Hund im Schnee`,
  ],
]

/** For tests: what a language model reads in some messages, careful or not. */
export const READ: Readonly<Record<string, object>> = {
  'Ein Film über Wale, auf Englisch': { want: 'film', language: 'en' },
  'hoer auf das kostet zu viel': { want: 'stop' },
  'stopp, mach lieber was über kühe': { want: 'film', when: 'instead' },
  'nicht abbrechen': { want: 'continue' },
  'die zweite': { want: 'answer', choice: 'Bernd' },
  egal: { want: 'answer', choice: 'You decide' },
  'was mit geigen': { want: 'answer', choice: 'was mit geigen', music: 'violins' },
  nö: { want: 'answer', choice: 'Keine Musik' },
  'nur O-Ton': { want: 'answer', choice: 'nur O-Ton', music: 'none' },
  '2': { want: 'answer', choice: '2' },
  'irgendwas ruhiges': { want: 'answer', about: 'irgendwas ruhiges' },
  'auf englisch bitte': { want: 'reorder', language: 'en' },
  'hör auf und mach den titel größer': { want: 'stop', also: 'Mach den Titel größer' },
  'Mach den Titel größer': { want: 'edit' },
  'lass den film, mach lieber den titel größer': { want: 'edit', when: 'instead' },
  'zu teuer': { want: 'decline' },
  'haun wir raus': { want: 'accept' },
  'ok, haun wir raus': { want: 'accept' },
  'ja, und danach noch einen über haie': { want: 'accept', also: 'Ein Film über Haie' },
  'mach ihn kürzer dann ok': { want: 'reorder' },
  'nee, lieber einen Film über Bienen': { want: 'film', when: 'instead' },
  'mach noch einen über haie': { want: 'film' },
}
