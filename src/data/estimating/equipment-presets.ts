/** The rentals that the scope panel offers. They carry no rates: those are quoted for each job. */
export const EQUIPMENT_PRESETS = [
  { name: 'Frame Scaffold (rental)', unit: 'month' },
  { name: 'Swing Stage (rental)', unit: 'month' },
  { name: 'Boom Lift (rental)', unit: 'week' },
  { name: 'Scissor Lift (rental)', unit: 'week' },
  { name: 'Material Hoist', unit: 'month' },
  { name: 'Forklift (rental)', unit: 'day' },
  { name: 'Compressor (rental)', unit: 'day' },
  { name: 'Generator (rental)', unit: 'day' },
  { name: 'Power Tools / Consumables', unit: 'ls' },
  { name: 'Concrete Pump', unit: 'day' },
  { name: 'Crane / Pick & Place', unit: 'day' },
  { name: 'Telehandler (rental)', unit: 'day' },
];
