// The table of contents of the running system. `wiring/` builds the services; what they do stands with each of them.

import { Lifecycle } from './lifecycle/lifecycle.ts';
import { everySecond } from './lifecycle/tick.ts';
import { completeReminder } from './people/reminders.ts';
import { buildDevices, type DevicesOptions } from './wiring/devices.ts';
import { buildGround, type GroundOptions, type Later } from './wiring/ground.ts';
import { buildPeople } from './wiring/people.ts';
import { buildStanding } from './wiring/standing.ts';
import { buildTalk } from './wiring/talk.ts';
import { buildThinking } from './wiring/thinking.ts';
import { offerTools, type ToolsOptions } from './wiring/tools.ts';
import { buildWork } from './wiring/work.ts';
import { buildWorld, type WorldOptions } from './wiring/world.ts';

export interface VorlRuntimeOptions extends GroundOptions, DevicesOptions, WorldOptions, ToolsOptions {}

/** All that routes, channels and tools can reach of Kelvo. */
export type VorlRuntime = ReturnType<typeof buildRuntime>;

/** Builds the services, each after those that it stands on. Nothing runs before `start`. */
export function buildRuntime(options: VorlRuntimeOptions) {
  const ground = buildGround(options, () => later);
  const devices = buildDevices(ground, options);
  const world = buildWorld(ground, devices, options);
  const thinking = buildThinking(ground, devices, world);
  const work = buildWork(ground, devices, world, thinking);
  const talk = buildTalk(ground, devices, world, thinking, work);
  const standing = buildStanding(ground, devices, world, thinking, work);
  const people = buildPeople(ground, devices, thinking, work);
  offerTools(ground, devices, world, thinking, talk, options);
  const steps = everySecond(ground, devices, world, thinking, work, talk, standing);
  const lifecycle = new Lifecycle({ ...ground, steps });

  const { store, router, clock, config, bus, log, vault, writing, rules, services } = ground;
  const { sync, account, family, play, shop, relationship } = devices;
  const { attachments, hostFiles, web, browser, signIns, accounts, mail, whatsapp, computers, plugins } =
    world;
  const { registry, memory, learned, shortMode, replySpeeds, engines } = thinking;
  const { projects, approvals, waitingCalls, documents } = work;
  const { conversations, groups, upkeep, calls, voiceReplies } = talk;
  const { routines, triggers, inbox } = standing;
  const { owners, vorls, farewell, reactions, suggestions } = people;

  const runtime = {
    store,
    router,
    clock,
    config,
    bus,
    log,
    vault,
    writing,
    sync,
    account,
    family,
    play,
    shop,
    relationship,
    attachments,
    hostFiles,
    browser,
    signIns,
    accounts,
    mail,
    whatsapp,
    plugins,
    registry,
    memory,
    learned,
    groups,
    inbox,
    /** What the engines are given. */
    context: engines,

    start: lifecycle.start.bind(lifecycle),
    stop: lifecycle.stop.bind(lifecycle),
    tick: lifecycle.tick.bind(lifecycle),
    idle: lifecycle.idle.bind(lifecycle),
    recover: services.recover.bind(services),

    // People
    onboard: owners.onboard.bind(owners),
    region: owners.region.bind(owners),
    setOwnerRegion: owners.setRegion.bind(owners),
    setVorlsTalk: owners.setVorlsTalk.bind(owners),
    limits: vorls.limits.bind(vorls),
    createVorl: vorls.create.bind(vorls),
    updateVorl: vorls.update.bind(vorls),
    updateVorlProfile: vorls.update.bind(vorls),
    pauseVorl: vorls.pause.bind(vorls),
    resumeVorl: vorls.resume.bind(vorls),
    resetVorl: farewell.remove.bind(farewell),
    react: reactions.react.bind(reactions),
    giveFeedback: reactions.giveFeedback.bind(reactions),
    acceptSuggestion: suggestions.accept.bind(suggestions),
    dismissSuggestion: suggestions.dismiss.bind(suggestions),
    completeReminder: completeReminder.bind(null, { store, writing, family }),

    // Talk
    postMessage: writing.postMessage.bind(writing),
    sendOwnerMessage: conversations.sendOwnerMessage.bind(conversations),
    introduce: conversations.introduce.bind(conversations),
    isThinking: conversations.isThinking.bind(conversations),
    interrupt: conversations.interrupt.bind(conversations),
    sendGroupMessage: groups.send.bind(groups),
    warm: upkeep.warm.bind(upkeep),
    startCall: calls.open.bind(calls),
    endCall: calls.end.bind(calls),
    claimVoiceReply: voiceReplies.claim.bind(voiceReplies),
    finishVoiceReply: voiceReplies.finish.bind(voiceReplies),
    failVoiceReply: voiceReplies.fail.bind(voiceReplies),

    // Work
    startTask: projects.begin.bind(projects),
    cancelTask: projects.cancel.bind(projects),
    getTask: store.getTask.bind(store),
    decideApproval: approvals.decide.bind(approvals),
    askQuestion: waitingCalls.askQuestion.bind(waitingCalls),
    answerQuestion: waitingCalls.answerQuestion.bind(waitingCalls),
    handIn: documents.handIn.bind(documents),
    deleteDocument: documents.delete.bind(documents),

    // Standing orders
    addRule: rules.add.bind(rules),
    updateRule: rules.update.bind(rules),
    deleteRule: rules.delete.bind(rules),
    createRoutine: routines.create.bind(routines),
    updateRoutine: routines.update.bind(routines),
    deleteRoutine: routines.delete.bind(routines),
    setRoutineStatus: routines.setStatus.bind(routines),
    createTrigger: triggers.create.bind(triggers),
    listTriggers: triggers.list.bind(triggers),
    deleteTrigger: triggers.delete.bind(triggers),
    fireTrigger: triggers.fire.bind(triggers),

    // The world
    computerFor: computers.for.bind(computers),
    searchEngines: web.searchEngines,
    webSearchEnabled: web.searchEnabled.bind(web),
    setWebSearchEnabled: web.enableSearch.bind(web),
    searchWeb: web.searchWeb.bind(web),
    fetchUrl: web.fetchUrl.bind(web),
    fetchHtml: web.fetchHtml.bind(web),
    signInTarget: accounts.target.bind(accounts),
    webmail: signIns.webmail.bind(signIns),
    marketplaces: signIns.marketplaces.bind(signIns),
    mailAddresses: mail.ownAddresses.bind(mail),

    // The brain
    brain: engines.brain,
    setShortMode: shortMode.set.bind(shortMode),
    replySpeeds: replySpeeds.list.bind(replySpeeds),
  };
  const later: Later = { ...work, ...talk, ...people, runtime };
  return runtime;
}
