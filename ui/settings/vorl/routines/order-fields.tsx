/** What a routine and a trigger both have. */
export interface Order {
  title: string;
  instructions: string;
}

/**
 * Both dialogs start from this one object. That works because OrderFields copies the order on each
 * edit and doesn't write to it.
 */
export const NO_ORDER: Order = { title: '', instructions: '' };

/**
 * Spaces alone don't count, but the text itself isn't trimmed: " " fails, while " a " passes and
 * is sent as typed.
 */
export const isFilledIn = ({ title, instructions }: Order): boolean =>
  !!title.trim() && !!instructions.trim();

interface OrderFieldsProps {
  order: Order;
  /**
   * Gets the whole order, with the field that didn't change copied over.
   */
  onChange(order: Order): void;
  /** Asks for the instructions. */
  question: string;
  /**
   * Shown as placeholders only, so it isn't part of what is sent.
   */
  example: Order;
}

export function OrderFields({ order, onChange, question, example }: OrderFieldsProps) {
  return (
    <>
      <label className="field">
        Name
        <input
          required
          autoComplete="off"
          value={order.title}
          placeholder={example.title}
          onChange={({ target }) => onChange({ ...order, title: target.value })}
        />
      </label>
      <label className="field">
        {question}
        <textarea
          required
          rows={4}
          value={order.instructions}
          placeholder={example.instructions}
          onChange={({ target }) => onChange({ ...order, instructions: target.value })}
        />
      </label>
    </>
  );
}
