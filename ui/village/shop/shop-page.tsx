/*
 * Shows the shop for dressing a vorl, or the reason why it can't be shown. ShopOrWhyNot gathers
 * the limits, the shop view and the vorls, and mounts Shop once it has a view and at least one
 * vorl and nothing has turned the shop off. Shop then holds its own list of vorls, the chosen one
 * and the filter. One dressing object goes to both the Stage and the cards, so an item tried on at
 * a card shows on the figure, and a finished save comes back through the callback into the list.
 */
import { useState } from 'react';
import { ITEM_SLOTS } from '../../../core/foundation/vocabulary/look.ts';
import type { ShopView } from '../../../core/foundation/vocabulary/play.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { accentStyle } from '../../avatar/accent-theme.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { api } from '../../client/requests/api.ts';
import { guardianOf, useLimits } from '../../client/stores/limits-store.ts';
import { usePlay } from '../../client/stores/play-store.ts';
import { loadShop, useShop } from '../../client/stores/shop-store.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { GlowingVorl } from '../../designer/glowing-vorl.tsx';
import { SLOT_TITLES, withTryOn } from '../../designer/look-edits.ts';
import { readLastVorl } from '../../kit/device/last-vorl.ts';
import { Page } from '../../kit/pages/page.tsx';
import { SidePage } from '../../kit/pages/side-page.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { Loading } from '../../kit/states/loading.tsx';
import { NotLoaded } from '../../kit/states/when-loaded.tsx';
import { Sparkle } from '../play/play-icons.tsx';
import { ShopCard } from './shop-card.tsx';
import { type Dressing, useDressing } from './use-dressing.ts';
import './shop-page.css';

const SHOP_FILTERS = { all: 'All', free: 'Free', earned: 'Earned' };
/**
 * Also the order of the shelves on the page, with shapes first.
 */
const SHOP_SLOTS = ['shape', ...ITEM_SLOTS] as const;

/** Where the owner dresses their vorls. */
export function ShopPage() {
  return (
    <SidePage label="Shop" back={{ href: '#/chats', name: 'Vorls' }}>
      <ShopOrWhyNot />
    </SidePage>
  );
}

function ShopOrWhyNot() {
  const limits = useLimits();
  const { view, ready } = useShop();
  const { answer, problem, refresh } = useAnswer(api.state, '');
  // Either source can close the shop. A view that hasn't loaded yet is undefined rather than false
  // here, so it doesn't count as turned off.
  const isOff = !limits.allows.shop || view?.allowed === false;

  // The vorls are asked for again only if that request failed; the shop is loaded again in either
  // case.
  function retry(): void {
    if (problem) refresh();
    void loadShop();
  }

  // The order of the checks matters: turned off comes before a failure, and a failure before
  // waiting. While there is no answer, the vorl count is undefined, which is not 0, so Loading
  // shows. Only an answer with an empty list gets as far as asking for a first vorl.
  function notOpen() {
    if (isOff)
      return <EmptyState art={<RestingVorl />} title={`${guardianOf(limits)} turned the shop off`} />;
    if (problem || (ready && !view)) return <NotLoaded title="Can't reach the shop" onRetry={retry} />;
    if (answer?.vorls.length !== 0) return <Loading />;
    return (
      <EmptyState art={<RestingVorl />} title="Make a vorl first">
        The shop dresses the vorls you have.
      </EmptyState>
    );
  }

  // Falls back to the first vorl when the remembered id matches none, and is undefined while there
  // is no answer or the list is empty.
  const vorl = answer?.vorls.find(({ id }) => id === readLastVorl()) ?? answer?.vorls[0];
  if (isOff || !view || !answer || !vorl)
    return (
      <div className="shop">
        <Page title="Shop">{notOpen()}</Page>
      </div>
    );
  return <Shop view={view} all={answer.vorls} first={vorl} />;
}

function Shop({ view, all, first }: { view: ShopView; all: Vorl[]; first: Vorl }) {
  const play = usePlay();
  // Takes the list as it was on mounting. From then on it changes through saves made here, and a
  // later value of the prop is not copied in.
  const [vorls, setVorls] = useState(all);
  const [chosenId, setChosenId] = useState(first.id);
  const [filter, setFilter] = useState('all');
  const vorl = vorls.find(({ id }) => id === chosenId) ?? first;
  // The saved vorl is matched by its own id, not by the chosen one, so a save that finishes after
  // the owner has switched still lands on the right vorl.
  const dressing = useDressing(vorl.id, (saved) =>
    setVorls((known) => known.map((one) => (one.id === saved.id ? saved : one))),
  );
  // Counts as 0 while play is off or not loaded, so an item that costs sparkles and is free from
  // level 3, say, is shown with its price.
  const level = play?.enabled ? play.village.level : 0;
  const shown = view.entries.filter(({ item }) => filter === 'all' || item.tier === filter);

  function choose(id: string): void {
    // What is tried on isn't stored per vorl, so without this it would move on to the next one.
    // Pressing the vorl already chosen keeps it.
    if (id !== chosenId) dressing.putAllBack();
    setChosenId(id);
  }

  return (
    <div className="shop has-accent" style={accentStyle(vorl.look.color)}>
      <Page
        title="Shop"
        subtitle="Dress your vorl. Some things are free, and some you earn by playing."
        actions={
          play?.enabled && (
            <p className="shop-balance" title={`Village level ${level}`}>
              <Sparkle /> <strong>{view.sparkles}</strong> sparkles
            </p>
          )
        }
      >
        <div className="shop-floor">
          <Stage vorl={vorl} vorls={vorls} dressing={dressing} onChoose={choose} />
          <div>
            <fieldset className="chips" aria-label="Show">
              {Object.entries(SHOP_FILTERS).map(([value, label]) => (
                <button
                  key={value}
                  type="button"
                  className="chip"
                  aria-pressed={value === filter}
                  onClick={() => setFilter(value)}
                >
                  {label}
                </button>
              ))}
            </fieldset>
            {filter === 'earned' && play?.enabled === false && (
              <p className="shop-hint">
                Earned items come from Play mode. Turn it on in Settings to start earning.
              </p>
            )}
            {SHOP_SLOTS.map((slot) => {
              // A slot with nothing left after the filter loses its whole shelf, heading included.
              const entries = shown.filter(({ item }) => item.slot === slot);
              return (
                entries.length > 0 && (
                  <section key={slot} className="shop-shelf">
                    <h2>{SLOT_TITLES[slot]}</h2>
                    <ul>
                      {entries.map((entry) => (
                        <ShopCard
                          key={entry.item.id}
                          entry={entry}
                          look={vorl.look}
                          level={level}
                          dressing={dressing}
                        />
                      ))}
                    </ul>
                  </section>
                )
              );
            })}
          </div>
        </div>
      </Page>
    </div>
  );
}

interface StageProps {
  vorl: Vorl;
  vorls: Vorl[];
  dressing: Dressing;
  onChoose(vorlId: string): void;
}

/**
 * Lays the tried items over the saved look, whereas the cards are given the saved look alone. The
 * status paragraph stays in place even when it is empty, since screen readers announce changes
 * inside a live region more dependably than a region that has just appeared.
 */
function Stage({ vorl, vorls, dressing: { tried, isHappy, putAllBack }, onChoose }: StageProps) {
  return (
    <section className="shop-stage" aria-label={`${vorl.name}, dressed`}>
      <GlowingVorl look={withTryOn(vorl.look, tried)} mood={isHappy ? 'happy' : 'idle'} size={216} />
      <div className="shop-stage-words">
        <h2>{vorl.name}</h2>
        {vorls.length > 1 && (
          <fieldset className="shop-vorls" aria-label="Which vorl">
            {vorls.map(({ id, name, look }) => (
              <button key={id} type="button" aria-pressed={id === vorl.id} onClick={() => onChoose(id)}>
                <Avatar look={look} size={26} title="" still />
                <span>{name}</span>
              </button>
            ))}
          </fieldset>
        )}
        <div className="shop-trying">
          <p role="status">{tried.length > 0 && `Trying on ${tried.map(({ name }) => name).join(', ')}`}</p>
          {tried.length > 0 && (
            <button type="button" className="button is-small is-quiet" onClick={putAllBack}>
              Put back
            </button>
          )}
        </div>
      </div>
    </section>
  );
}
