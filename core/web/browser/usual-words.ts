// Words on buttons that an owner expects on the way to what they want.

import { wordSet } from '../../foundation/text/text.ts';

/** These show what is there. */
export const SHOWS =
  wordSet(`show hide view see expand collapse more less filter sort back previous zoom print download translate
  anzeigen ansehen mehr weniger zurück filtern afficher voir moins retour précédent ver mostrar más menos anterior atrás
  mais voltar mostra vedi più meno indietro precedente tonen bekijken meer minder terug vorige`);

/** These look for what the rest of a name says: "Find my booking" */
export const SEEKS = wordSet(
  'search find track suchen finden rechercher chercher buscar pesquisar procurar cerca trova zoeken zoek',
);

/** These open a form or a page to write on, or say how much of something one wants. */
export const OPENS =
  wordSet(`edit change write compose create new bearbeiten ändern schreiben erstellen neu modifier écrire créer nouveau nouvelle
  editar cambiar escribir crear nuevo nueva alterar escrever criar novo nova modifica scrivi crea nuovo nuova bewerken wijzigen schrijven
  maken nieuw increase decrease plus minus quantity size color colour menge größe farbe quantité taille couleur cantidad talla
  quantidade tamanho quantità taglia aantal maat`);

/** With these one takes one of several offers. */
export const CHOOSES =
  wordSet(`select choose pick add auswählen wählen hinzufügen choisir sélectionner ajouter elegir seleccionar añadir agregar
  escolher selecionar adicionar scegli seleziona aggiungi kiezen selecteren toevoegen`);

/** What these do outside of a window that they close can be anything: a notice goes, or an account. */
export const ENDS = wordSet(
  `close dismiss back stop clear reset reject no not zurück retour atrás voltar indietro terug schließen ablehnen fermer refuser cerrar
  rechazar chiudi rifiuta fechar recusar sluiten weigeren`,
);

/**
 * The five sets above and the words that fit none of them, in one set. It is filled once, as the
 * module loads, so those sets must stand above it, and a word added to their lists gets in here by
 * itself. A word in two of them, such as "back" in SHOWS and ENDS, ends up here once. Being in
 * here doesn't tell the kind: "show" and "close" look alike, and whoever needs the difference has
 * to ask the smaller sets. The reverse holds too: "open" and "drucken" stand only in this list, so
 * they are usual without counting for OPENS or SHOWS.
 */
export const USUAL = new Set([
  ...SHOWS,
  ...SEEKS,
  ...OPENS,
  ...CHOOSES,
  ...ENDS,
  ...wordSet(`
  button check detail option date time photo page first last newest oldest now thanks maybe here saved added prüfen
  optionen datum nein jetzt danke vérifier détails non maintenant merci comprobar detalles opciones fecha ahora
  gracias verificar detalhes opções data não agora obrigado verifica dettagli opzioni ora grazie controleren opties
  nee nu bedankt wish wishlist watchlist favourite favorite merkliste merken wunschliste favoriten favoris souhaits
  favoritos deseos desejos preferiti desideri favorieten verlanglijst put to into in on at of the an me my your this
  these all it and or for with by from up down out basket cart bag trolley list watch calendar collection save go prev
  open menu done ok okay skip later got understand play pause refresh reload copy load results checkout cookies
  essential necessary only login log reply note draft submit today tomorrow morning afternoon evening am pm day week
  month seat window aisle delivery pickup collect event entry task item address next continue proceed apply update
  payment im um bei den dem der die das zu zur zum auf von mit und oder alle neue neuer mein meine warenkorb
  einkaufswagen liste kalender speichern sichern sortieren anwenden öffnen menü aktualisieren fertig überspringen
  später verstanden abspielen drucken kopieren herunterladen übersetzen kasse anmelden antworten notiz entwurf heute
  morgen vormittag nachmittag abend tag woche monat platz fenster gang lieferung abholung weiter zahlung au aux le la
  un une du de et ou tous tout toutes mon ma panier calendrier agenda enregistrer sauvegarder filtrer filtres trier
  appliquer ouvrir changer terminé passer imprimer copier télécharger traduire caisse connexion connecter répondre
  brouillon place fenêtre couloir livraison retrait suivant continuer paiement al el una todo mi carrito cesta lista
  calendario guardar filtrar filtros ordenar aplicar abrir hecho omitir imprimir copiar descargar traducir iniciar
  sesión responder nota borrador tamaño asiento ventana pasillo entrega recogida siguiente continuar pago ao uma tudo
  meu minha carrinho cesto saco calendário salvar próximo mudar concluído ignorar baixar traduzir entrar rascunho cor
  lugar janela corredor recolha seguinte pagamento alla il lo gli uno tutto tutti mio mia carrello salva filtra ordina
  applica successivo apri cambia fatto salta stampa copia scarica traduci accedi rispondi bozza colore posto
  finestrino corridoio consegna ritiro avanti continua aan het een en nieuwe mijn winkelwagen mandje winkelmand lijst
  opslaan bewaren filteren sorteren toepassen openen klaar overslaan afdrukken kopiëren downloaden vertalen inloggen
  beantwoorden notitie concept kleur plaats raam gangpad bezorging afhalen volgende doorgaan betaling`),
]);
