/*
 * Shows the basic controls on one gallery page, each in the states it can be in. Examples that
 * need no memory are plain functions returning fixed markup, while fields, boxes and choices use
 * components of their own, because the controls there are told their value and report changes
 * back. In those, each working control hands its change to a state setter and the next render
 * passes the new value down again. The disabled ones get fixed values instead, so nothing can move
 * them.
 */
import { useState } from 'react';
import Call from '~icons/material-symbols/call-rounded';
import Delete from '~icons/material-symbols/delete-rounded';
import Key from '~icons/material-symbols/key-rounded';
import Visibility from '~icons/material-symbols/visibility-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { Button } from './Button.tsx';
import { Card } from './Card.tsx';
import { Checkbox } from './Checkbox.tsx';
import { ChoiceCard, ChoiceChip } from './Choice.tsx';
import { IconButton } from './IconButton.tsx';
import { Switch } from './Switch.tsx';
import { TextField } from './TextField.tsx';

const row = { display: 'flex', flexWrap: 'wrap', gap: 12, alignItems: 'center' } as const;
const column = { display: 'grid', gap: 16 } as const;

/**
 * Four fields, each with its own value in state save the disabled one, whose value is a constant
 * and whose handler does nothing. The password error is constant too, so it stays whatever is
 * typed.
 */
function Fields() {
  const [address, setAddress] = useState('');
  const [password, setPassword] = useState('sesame');
  // Decides the password field's `type`: the first press on the eye turns 'password' into 'text',
  // the next one turns it back. The typed value lives in other state and is kept.
  const [shown, setShown] = useState(false);
  const [bio, setBio] = useState('');
  return (
    <div style={column}>
      <TextField
        label="Server URL"
        hint="panel.example.com"
        helper="The server address your manager gave you."
        leading={<Key aria-hidden="true" />}
        value={address}
        onValueChange={setAddress}
      />
      <TextField
        label="Password"
        type={shown ? 'text' : 'password'}
        error="That password is not right."
        trailing={<IconButton label="Show" icon={<Visibility />} onClick={() => setShown(!shown)} />}
        value={password}
        onValueChange={setPassword}
      />
      <TextField label="About you" lines={3} value={bio} onValueChange={setBio} />
      <TextField label="Name" disabled value="Ada" onValueChange={() => {}} />
    </div>
  );
}

function Choices() {
  // Shared by the first checkbox and the "Sounds" switch, so pressing either one moves both.
  const [checked, setChecked] = useState(true);
  return (
    <div>
      <Checkbox checked={checked} onCheckedChange={setChecked}>
        Keep me signed in on this device
      </Checkbox>
      <Checkbox disabled checked={false} onCheckedChange={() => {}}>
        Not on a shared device
      </Checkbox>
      <div style={row}>
        <Switch label="Sounds" checked={checked} onCheckedChange={setChecked} />
        <Switch label="Sounds, not changeable" disabled checked />
      </div>
    </div>
  );
}

function OneOfSeveral() {
  const [chosen, setChosen] = useState('Rope');
  // Builds the props that cards and chips have in common. With 'Rope' chosen, choice('Stretcher')
  // gives isChosen false, and its onChoose stores 'Stretcher', which turns the two around at the
  // next render. Both groups read the same state, so a press on a chip also moves the cards; the
  // groups still carry different names.
  const choice = (label: string) => ({ label, isChosen: label === chosen, onChoose: () => setChosen(label) });
  return (
    <div style={column}>
      <ChoiceCard group="cards" {...choice('Rope')} about="For the steep part." />
      <ChoiceCard group="cards" {...choice('Stretcher')} about="For the way down." />
      <div style={row}>
        <ChoiceChip group="chips" {...choice('Rope')} />
        <ChoiceChip group="chips" {...choice('Stretcher')} />
      </div>
    </div>
  );
}

export const page: GalleryPage = {
  title: 'Controls',
  about: 'Buttons, fields and boxes. Every screen takes them from here.',
  examples: {
    'Button: kinds': () => (
      <div style={row}>
        <Button>Join</Button>
        <Button kind="outlined">Not now</Button>
        <Button kind="text">Read more</Button>
        <Button kind="danger" icon={<Delete />}>
          Delete
        </Button>
      </div>
    ),
    'Button: disabled and busy': () => (
      <div style={row}>
        <Button disabled>Join</Button>
        <Button disabled kind="outlined">
          Not now
        </Button>
        <Button busy>Joining…</Button>
        <Button busy kind="outlined">
          Sending…
        </Button>
      </div>
    ),
    'Button: big and wide': () => (
      <Button big wide icon={<Call />}>
        Call back
      </Button>
    ),
    // The label is the only wording these buttons are given, so each one needs it, also where two
    // share a drawing.
    IconButton: () => (
      <div style={row}>
        <IconButton label="Call" icon={<Call />} />
        <IconButton label="Call now" kind="filled" icon={<Call />} />
        <IconButton label="Delete" kind="danger" icon={<Delete />} />
        <IconButton label="Call, not possible now" disabled icon={<Call />} />
        <IconButton label="Calling" busy icon={<Call />} />
      </div>
    ),
    TextField: Fields,
    'Checkbox and Switch': Choices,
    'ChoiceCard and ChoiceChip': OneOfSeveral,
    Card: () => <Card>What belongs together.</Card>,
  },
};
