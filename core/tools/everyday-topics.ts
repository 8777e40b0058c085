// What requests are mostly about: words that a brain adds to its owner's without having them from a letter.

import { withoutAccents } from '../foundation/text/text.ts';

/** How the words for it begin, in the languages that Kelvo's owners write most. */
const TOPICS = Object.entries({
  'a book or film': 'book movie film buch buech livre libro livro boek pelicul',
  'a comparison': 'compar vergleich confront vergelijk',
  'a doctor': 'doctor dentist arzt zahnarzt medecin medic dottor arts tandarts',
  'a flight': 'flight flug flieg vol vuelo voo vlucht',
  'a gift': 'gift present geschenk cadeau regal prenda',
  'a guide': 'guide instruction steps anleitung schritt etape guia pasos passos guida handleiding',
  'a list': 'list lijst',
  'a phone or computer': 'phone laptop computer handy rechner ordinateur movil ordenador telemovel portatil',
  'a place to stay':
    'hotel apartment stay hostel unterkunft ferienwohnung hebergement alojam allogg verblijf',
  'a plan': 'plan itinerar reiseplan',
  'a recipe': 'recipe cook rezept koch recett cuisin recet cocin receit cozinh ricett cucin recept',
  'a repair':
    'repair fix plumber electrician reparat handwerker klempner plombier fontaner canalizador idraulic loodgieter',
  'a restaurant': 'restaurant cafe ristorant menu speisekart ementa',
  'a summary': 'summar overview zusammenfass uberblick resum riassunt overzicht',
  'a train or bus': 'train bus timetable fahrplan zug bahn tren comboio treno trein autobus',
  'how long': 'long duration dauer lang duree duraci duraca durata duur',
  'how many': 'many people person adults viele leute combien cuant quant pessoas hoeveel mensen',
  ideas: 'idea ideen idee tips suggest option alternativ vorschlag conseil consejo sugest consigli',
  'opening hours': 'open hours geoffnet offnungs ouvert horair abiert horari abert apert',
  prices:
    'price cost cheap budget deal preis kosten gunstig billig prix cout precio presupuest preco custo prezz costo prijs',
  reviews: 'review rating best test bewertung avis opinion resena avaliac recension beoordeling',
  'sights and events':
    'sight museum event concert ticket sehenswurd veranstalt konzert musee billet museo entradas museu bilhete bigliett',
  size: 'size grosse taille talla tamanho taglia maat',
  'the area': 'near area umgebung gegend cerca perto vicin buurt',
  when: 'when date wann datum quand fecha quando wanneer',
  where: 'where start wo woher ville donde ciudad onde cidade dove citta waar',
}).map(([topic, words]) => ({ topic, beginning: new RegExp(`^(?:${words.replaceAll(' ', '|')})`) }));

/**
 * Gives the name of the first topic, in the order of the table, with a beginning that fits the
 * word, or undefined if none does. The beginnings are written without accents, so the word loses
 * its own first: "película" becomes "pelicula", which starts with "pelicul" and so is "a book or
 * film". They are in lower case, and the patterns mind case. Nothing is asked of the rest of the
 * word, so a short beginning takes in a lot: "wo" fits "woher", but "word" as well. Whoever adds
 * one should think of what else starts that way, and of topics further up that would win.
 */
export const topicOf = (word: string): string | undefined =>
  TOPICS.find(({ beginning }) => beginning.test(withoutAccents(word)))?.topic;
