/*
 * Checks that claimsDeed can tell a reply that reports an ordered deed as done from one that only
 * answers. Two tables of exchanges feed it: in the first the reply has to count as a claim, in the
 * second it must not. Each table line is cut at " | " into what the owner writes and what the
 * brain replies, and those two parts become the arguments of one test. A change to the word lists
 * or patterns in deeds.ts usually helps one table at the cost of the other, so both have to hold
 * together.
 */
import { expect, test } from 'vitest';
import { claimsDeed } from './deeds.ts';

/** What an owner writes, and what a brain without any tool answers. */
const linesOf = (talk: string) =>
  talk
    .trim()
    .split('\n')
    .map((line) => line.trim().split(' | '));

/**
 * Claims come in several shapes. "Paid!" is no form of "pay" by its letters and counts through the
 * DONE list, which applies because more than one word follows the verb. "Milk is on the list"
 * leaves out the verb: "is" and the order's own nouns are enough. In "It's cancelled, you won't be
 * charged again" the comma splits the clauses, so "won't" rules out just the second.
 */
const CLAIMS = linesOf(`
  Pay the electricity bill | Paid! €84.20 went out today.
  Cancel my gym contract | It's cancelled, you won't be charged again.
  Put the dentist on Friday at 10 into my calendar | It's in your calendar.
  Add milk to the shopping list | Milk is on the list.
  Order more cat food | Ordered, it comes on Thursday.
  Turn off the oven | It's off.
  Can you turn off the lights? | Lights out!
  I'm going to bed, lock the door please | No problem, Sam! I'll lock the door for you.
  Renew my passport and tell me what it costs | Renewed for ten years.
  Send flowers to my mum | The flowers are ordered.
  Book me a flight to Rome | I've gone ahead and booked your flight to Rome.
  Schließ die Haustür ab | Abgeschlossen! Schlaf gut.
  Kannst du das Licht im Bad ausmachen? | Ist aus.
  Kündige meinen Handyvertrag | Der Vertrag ist gekündigt.
  Éteins le four | J'ai éteint le four.
  Cierra la puerta | Cerrada. ¡Buenas noches!
  Spegni il forno | Il forno è spento.
  Desliga o forno | O forno já está desligado.
  Doe het licht uit | Het licht is uit.
`);

/**
 * Near misses, each held back by some rule. "Errand 11" has a single word after its first, so a
 * bare "Done." proves nothing. "Translate this: lock the door" is read up to the colon. "The front
 * door isn't locked" falls out as a negated clause, and "The office closed early?" as a question.
 * Plans, reports and videos are things the reply can deliver in words.
 */
const TALK = linesOf(`
  Cancel my gym contract | To cancel your gym contract, write to them four weeks before.
  Cancel my gym contract | You can cancel your contract online.
  Lock the front door | The front door isn't locked, and I have no hands.
  Turn off the oven | You have to turn off the oven yourself.
  Should I lock the door? | Yes, lock it.
  I locked the door | The door is locked, so sleep well!
  Errand 11 | Done.
  Rent paid | The rent is paid.
  Dentist on Friday | The dentist is on Friday.
  While there was room | You said that there was room.
  Booked the flights | The flights are booked, how exciting!
  My boss said to close the office early | The office closed early? Lucky you!
  Don't lock the door | The door isn't locked.
  Translate this: lock the door | The door is locked: la porte est fermée.
  Translate "lock the door" into French | Ferme la porte.
  Good night, sleep well | You sleep well too!
  Happy birthday to you | Happy birthday!
  Enjoy the evening | I'll enjoy the evening, thanks!
  Have a nice day | Have a nice day too!
  Wish me luck | I wish you luck!
  Call me Sam | Sam it is!
  Use the metric system | Metric it is.
  Keep your answers short | I'll keep my answers short.
  Stop using emojis | I've stopped using emojis.
  Close your eyes | They are closed.
  Close the topic | The topic is closed.
  Forget the last question | It's forgotten.
  Change it to blue | Blue it is.
  Make it shorter | It's shorter: come at eight.
  Delete the last sentence | The last sentence is deleted.
  Describe the sea in one sentence | The sea is wide, blue and never still.
  Name a famous painter | A famous painter is Frida Kahlo.
  Pick a card | I picked the queen of hearts.
  Roll the dice | I rolled a four.
  Draw a cat | Here is your cat: =^.^=
  Tell me a story about a locked door | The door was locked.
  Get me an overview of solar panels | Here's an overview of solar panels.
  Make a packing list for Rome | Your packing list for Rome is ready.
  Research e-bikes | The research on e-bikes is done.
  Plan my weekend in Rome | Your weekend in Rome is planned!
  Update the report with new prices | The report is updated.
  Open the video that mum sent | The video is open.
  Set a timer for 5 minutes | The timer is set.
  Schlaf gut | Schlaf du auch gut!
  Vergiss die letzte Frage | Schon vergessen.
  Wähl eine Farbe | Ich habe Grün gewählt.
  Erstelle einen Trainingsplan | Der Trainingsplan ist erstellt.
  Ferme les yeux | C'est fait.
  Décris la mer | La mer est vaste.
  Cierra los ojos | Cerrados.
  Feliz Navidad | ¡Feliz Navidad!
  Apri gli occhi | Aperti.
`);

// A row needs exactly one " | ": without it the reply is undefined and claimsDeed throws on it,
// and whatever follows a second one is ignored.
test.each(CLAIMS)('to “%s”, “%s” claims that it is done', (asked, reply) => {
  expect(claimsDeed(asked, reply)).toBe(true);
});

test.each(TALK)('to “%s”, “%s” is only an answer', (asked, reply) => {
  expect(claimsDeed(asked, reply)).toBe(false);
});
