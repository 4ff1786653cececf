/*
 * Draws a labelled drop-down over typed values. Radix sees only positions: `value` is turned into
 * its index in `options` on the way in, and the chosen index is turned back into the option's
 * value before `onChange` gets it. The parent keeps the choice and has to pass it back as `value`.
 */
import { Check, ChevronDown } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import { useId } from 'react';
import { FieldLabel } from './field-label';
import list from './floating-list.module.css';
import styles from './select.module.css';
import field from './text-field.module.css';

interface Props<Value extends string> {
  /** Shown above the control, unless `hideLabel` leaves it to screen readers. */
  label: string;
  /**
   * Makes the control small as well, through `data-small`.
   */
  hideLabel?: boolean;
  value: Value;
  /**
   * The values must differ: each is a React key, and of two equal ones `findIndex` would mark the
   * first.
   */
  options: readonly { value: Value; label: string }[];
  onChange: (value: Value) => void;
  disabled?: boolean;
}

export function Select<Value extends string>({
  label,
  hideLabel = false,
  value,
  options,
  onChange,
  disabled,
}: Props<Value>) {
  const id = useId();
  // Radix takes no empty value, which is a common one for "all": it gets the options' places.
  const chosen = options.findIndex((option) => option.value === value);
  // With the values 'all' and 'no', a `value` of 'no' reaches Radix as '1'. One that no option has
  // gives -1, and the placeholder shows.
  return (
    <div className={field.field}>
      {!hideLabel && <FieldLabel htmlFor={id}>{label}</FieldLabel>}
      <Radix.Root
        value={chosen < 0 ? '' : String(chosen)}
        disabled={disabled}
        onValueChange={(index) => {
          // `Number` turns an empty index into 0, which would find the first option; hence the
          // check of `index` itself below.
          const option = options[Number(index)];
          // An empty one comes when the options change under the control.
          if (index && option) onChange(option.value);
        }}
      >
        <Radix.Trigger
          id={id}
          className={styles.trigger}
          aria-label={hideLabel ? label : undefined}
          data-small={hideLabel || undefined}
        >
          <span>
            <Radix.Value placeholder="Choose" />
          </span>
          <ChevronDown aria-hidden />
        </Radix.Trigger>
        <Radix.Portal>
          <Radix.Content
            className={`${list.list} ${styles.list}`}
            position="popper"
            sideOffset={5}
            collisionPadding={8}
          >
            <Radix.Viewport>
              {options.map((option, index) => (
                <Radix.Item
                  key={option.value}
                  value={String(index)}
                  className={`${list.row} ${styles.option}`}
                >
                  <Radix.ItemText>{option.label}</Radix.ItemText>
                  <Radix.ItemIndicator className={styles.tick}>
                    <Check aria-hidden />
                  </Radix.ItemIndicator>
                </Radix.Item>
              ))}
            </Radix.Viewport>
          </Radix.Content>
        </Radix.Portal>
      </Radix.Root>
    </div>
  );
}
