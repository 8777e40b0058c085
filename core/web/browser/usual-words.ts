// Words on buttons that an owner expects on the way to what they want.

import { wordSet } from '../../foundation/text/text.ts';

/** Also where somebody is signed in. */
export const USUAL =
  wordSet(`add put to into in on at of the a an me my your this these all more less new it and or for with by from up down out not
  basket cart bag trolley list lists favourites favorites favourite favorite wishlist watchlist wish watch calendar collection
  save search find go filter filters sort apply next back previous prev continue close dismiss show hide view see open menu
  expand collapse select choose pick edit change update done ok okay skip later got understand thanks play pause stop
  increase decrease quantity plus minus clear reset refresh reload print copy download zoom translate load results
  checkout cookies essential necessary only reject login log create write compose reply note draft submit
  today tomorrow morning afternoon evening am pm day week month size color colour seat window aisle delivery pickup collect
  event entry task item address

  hinzufügen in im am um bei den dem der die das zu zur zum auf von mit und oder alle mehr weniger neu neue neuer neues mein meine warenkorb einkaufswagen
  merkliste merken wunschliste liste favoriten kalender speichern sichern suchen finden filtern filter sortieren anwenden weiter
  zurück schließen anzeigen ansehen öffnen menü auswählen wählen bearbeiten ändern aktualisieren fertig überspringen später
  verstanden abspielen menge drucken kopieren herunterladen übersetzen kasse anmelden erstellen schreiben antworten notiz entwurf ablehnen
  heute morgen vormittag nachmittag abend tag woche monat größe farbe platz fenster gang lieferung abholung

  ajouter au aux à le la les un une des du de et ou tous tout toutes plus moins nouveau nouvelle mon ma mes panier liste favoris
  souhaits calendrier agenda enregistrer sauvegarder rechercher chercher filtrer filtres trier appliquer suivant précédent retour
  continuer fermer afficher voir ouvrir choisir sélectionner modifier changer terminé passer quantité imprimer copier télécharger
  traduire caisse connexion connecter créer écrire répondre refuser note brouillon taille couleur place fenêtre couloir livraison retrait

  añadir agregar al el los las un una unos y o todo todos más menos nuevo nueva mi mis carrito cesta lista favoritos deseos
  calendario guardar buscar filtrar filtros ordenar aplicar siguiente anterior atrás continuar cerrar mostrar ver abrir elegir
  seleccionar editar cambiar hecho omitir cantidad imprimir copiar descargar traducir iniciar sesión crear escribir responder rechazar nota
  borrador talla tamaño color asiento ventana pasillo entrega recogida

  adicionar ao os as um uma e ou tudo mais menos novo nova meu minha meus carrinho cesto saco lista desejos calendário guardar
  salvar pesquisar procurar filtrar ordenar aplicar seguinte próximo anterior voltar fechar ver abrir escolher selecionar editar
  mudar alterar concluído ignorar quantidade imprimir copiar baixar traduzir entrar criar escrever responder recusar rascunho
  tamanho cor lugar janela corredor entrega recolha

  aggiungi al alla alle il lo gli un uno una e o tutto tutti più meno nuovo nuova mio mia carrello lista preferiti desideri
  calendario salva cerca trova filtra ordina applica avanti indietro precedente successivo continua chiudi mostra vedi apri scegli
  seleziona modifica cambia fatto salta quantità stampa copia scarica traduci accedi crea scrivi rispondi rifiuta nota bozza taglia colore
  posto finestrino corridoio consegna ritiro

  toevoegen aan het een en of alles meer minder nieuw nieuwe mijn winkelwagen mandje winkelmand lijst favorieten verlanglijst agenda
  opslaan bewaren zoeken zoek filteren sorteren toepassen volgende vorige terug doorgaan sluiten tonen bekijken openen kiezen
  selecteren bewerken wijzigen klaar overslaan aantal afdrukken kopiëren downloaden vertalen inloggen maken schrijven beantwoorden weigeren
  notitie concept maat kleur plaats raam gangpad bezorging afhalen`);

/** Where nobody is signed in, these only lead on or show something, too. */
export const LOOKS =
  wordSet(`proceed start begin here now no thanks thank maybe track order check availability available compare calculate options detail info
  learn read price apply location date time guest adult children room help home page photo review direction near nearby language english
  small medium large contact us use set preferences manage one way round trip economy cheapest fastest best recommended relevance low high
  passenger traveller stock seat selection without bag overview description specification quote video mute full screen slide toggle navigation
  main map switch site stay enter question ask chat store shop people person table flight train hotel ticket category brand offer tab section
  site all map street city zip code is are was has have been saved added updated gespeichert enregistré guardado salvo salvato opgeslagen

  jetzt nein danke verfügbarkeit prüfen vergleichen berechnen optionen details preis preise datum uhrzeit gäste zimmer hilfe bilder bewertungen
  ergebnisse karte sprache deutsch kontakt einstellungen verwalten günstigste beste erwachsene kinder ohne sitzplatz reservierung überblick
  beschreibung nach bis hier ort strecke verbindung verbindungen gast los

  maintenant non merci disponibilité vérifier comparer calculer options détails prix date heure chambres aide photos avis résultats carte
  langue français contact gérer préférences adultes enfants sans ici invité

  ahora no gracias disponibilidad comprobar comparar calcular opciones detalles precio fecha hora habitaciones ayuda fotos opiniones
  resultados mapa idioma español contacto gestionar preferencias adultos niños sin aquí invitado

  ora no grazie disponibilità verifica confronta calcola opzioni dettagli prezzo data camere aiuto foto recensioni risultati mappa lingua
  italiano contatti gestisci preferenze adulti bambini senza qui ospite

  agora não obrigado disponibilidade verificar calcular opções detalhes preço quartos ajuda avaliações resultados idioma português contacto
  gerir preferências crianças sem convidado

  nu nee bedankt beschikbaarheid controleren vergelijken berekenen opties prijs datum tijd kamers hulp resultaten kaart taal nederlands
  voorkeuren beheren volwassenen kinderen zonder hier gast`);

/** These show what is there. */
export const SHOWS =
  wordSet(`show hide view see expand collapse more less filter sort back previous zoom print download translate
  anzeigen ansehen mehr weniger zurück filtern afficher voir moins retour précédent ver mostrar más menos anterior atrás
  mais voltar mostra vedi più meno indietro precedente tonen bekijken meer minder terug vorige`);

/** These open a form or a page to write on. */
export const OPENS =
  wordSet(`edit change write compose create new bearbeiten ändern schreiben erstellen neu modifier écrire créer nouveau nouvelle
  editar cambiar escribir crear nuevo nueva alterar escrever criar novo nova modifica scrivi crea nuovo nuova bewerken wijzigen schrijven
  maken nieuw`);

/** With these one takes one of several offers. */
export const CHOOSES =
  wordSet(`select choose pick auswählen wählen choisir sélectionner elegir seleccionar escolher selecionar scegli seleziona
  kiezen selecteren`);

/** With these one gets on in a shop. */
export const GETS_ON =
  wordSet(`add next continue proceed apply update increase decrease plus minus quantity size color colour
  hinzufügen weiter menge größe farbe ajouter suivant continuer quantité taille couleur añadir agregar siguiente continuar cantidad talla
  adicionar seguinte quantidade tamanho aggiungi avanti continua quantità taglia toevoegen volgende doorgaan aantal maat`);

/** What an owner collects for themselves. */
export const KEEPS =
  wordSet(`wish wishlist watchlist favourites favorites favourite favorite merkliste merken wunschliste favoriten favoris souhaits
  favoritos deseos desejos preferiti desideri favorieten verlanglijst`);

/** How links begin that do something at once. */
export const LETS =
  wordSet(`accept approve allow authorize authorise grant admit let make sell end close cancel redirect
  annehmen akzeptieren genehmigen erlauben zulassen verkaufen beenden kündigen stornieren
  accepter approuver autoriser vendre clôturer résilier annuler aceptar aprobar permitir autorizar vender cerrar anular
  aceitar aprovar encerrar accetta accettare approva consenti autorizza vendi annulla
  accepteren goedkeuren toestaan verkopen annuleren`);
